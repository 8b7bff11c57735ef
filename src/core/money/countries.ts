/**
 * Turns a text table, one country per row, into an array of objects once, when the module loads.
 * The text is trimmed, split into rows and then split at each "|", so a column's position alone
 * decides which field it fills. Row order matters beyond the choice lists: CURRENCIES in money.ts
 * groups the rows by currency code and takes the symbol of the first row in each group. USD stands
 * in the rows of the United States, Ecuador and Zimbabwe, for instance, and gets its "$" from the
 * United States. So a currency code may repeat, and is no key to a single country.
 */
export interface Country {
  /** Name. */
  n: string
  /** Two-letter code. */
  iso: string
  /** Currency. */
  code: string
  /** Symbol of the currency. */
  sym: string
  /** Name of the sales tax. */
  tax: string
  /** Standard rate of the tax in percent. */
  rate: number
}

/** The countries that a company can be set up for, in the order of the choice lists, with what it starts with there. */
export const COUNTRIES: readonly Country[] = `
United Arab Emirates|AE|AED|د.إ|VAT|5
Pakistan|PK|PKR|Rs|GST|18
Saudi Arabia|SA|SAR|﷼|VAT|15
Oman|OM|OMR|ر.ع.|VAT|5
Bahrain|BH|BHD|.د.ب|VAT|10
Qatar|QA|QAR|ر.ق|Tax|0
Kuwait|KW|KWD|د.ك|Tax|0
India|IN|INR|₹|GST|18
Bangladesh|BD|BDT|৳|VAT|15
Sri Lanka|LK|LKR|Rs|VAT|18
Nepal|NP|NPR|Rs|VAT|13
Afghanistan|AF|AFN|؋|Tax|0
Iran|IR|IRR|﷼|VAT|10
Iraq|IQ|IQD|ع.د|Tax|0
Jordan|JO|JOD|د.ا|GST|16
Lebanon|LB|LBP|ل.ل|VAT|11
Syria|SY|SYP|£S|Tax|0
Yemen|YE|YER|﷼|Tax|0
Egypt|EG|EGP|E£|VAT|14
Turkey|TR|TRY|₺|VAT|20
Morocco|MA|MAD|د.م.|VAT|20
Algeria|DZ|DZD|د.ج|VAT|19
Tunisia|TN|TND|د.ت|VAT|19
Libya|LY|LYD|ل.د|Tax|0
Sudan|SD|SDG|ج.س.|VAT|17
United States|US|USD|$|Sales Tax|0
Canada|CA|CAD|C$|GST|5
Mexico|MX|MXN|$|IVA|16
Brazil|BR|BRL|R$|Tax|0
Argentina|AR|ARS|$|IVA|21
Chile|CL|CLP|$|IVA|19
Colombia|CO|COP|$|IVA|19
Peru|PE|PEN|S/|IGV|18
Venezuela|VE|VES|Bs.|IVA|16
Ecuador|EC|USD|$|IVA|15
Uruguay|UY|UYU|$U|IVA|22
Paraguay|PY|PYG|₲|IVA|10
Bolivia|BO|BOB|Bs|IVA|13
Costa Rica|CR|CRC|₡|IVA|13
Panama|PA|PAB|B/.|ITBMS|7
Dominican Republic|DO|DOP|RD$|ITBIS|18
Jamaica|JM|JMD|J$|GCT|15
Trinidad and Tobago|TT|TTD|TT$|VAT|12.5
United Kingdom|GB|GBP|£|VAT|20
Ireland|IE|EUR|€|VAT|23
Germany|DE|EUR|€|VAT|19
France|FR|EUR|€|TVA|20
Italy|IT|EUR|€|IVA|22
Spain|ES|EUR|€|IVA|21
Portugal|PT|EUR|€|IVA|23
Netherlands|NL|EUR|€|BTW|21
Belgium|BE|EUR|€|VAT|21
Austria|AT|EUR|€|USt|20
Greece|GR|EUR|€|VAT|24
Finland|FI|EUR|€|VAT|25.5
Luxembourg|LU|EUR|€|TVA|17
Cyprus|CY|EUR|€|VAT|19
Malta|MT|EUR|€|VAT|18
Slovakia|SK|EUR|€|DPH|23
Slovenia|SI|EUR|€|DDV|22
Estonia|EE|EUR|€|VAT|22
Latvia|LV|EUR|€|PVN|21
Lithuania|LT|EUR|€|PVM|21
Croatia|HR|EUR|€|PDV|25
Switzerland|CH|CHF|CHF|MWST|8.1
Sweden|SE|SEK|kr|Moms|25
Norway|NO|NOK|kr|MVA|25
Denmark|DK|DKK|kr|Moms|25
Iceland|IS|ISK|kr|VSK|24
Poland|PL|PLN|zł|VAT|23
Czech Republic|CZ|CZK|Kč|DPH|21
Hungary|HU|HUF|Ft|ÁFA|27
Romania|RO|RON|lei|TVA|19
Bulgaria|BG|BGN|лв|ДДС|20
Serbia|RS|RSD|дин|PDV|20
Bosnia and Herzegovina|BA|BAM|KM|PDV|17
North Macedonia|MK|MKD|ден|DDV|18
Albania|AL|ALL|L|TVSH|20
Ukraine|UA|UAH|₴|PDV|20
Russia|RU|RUB|₽|НДС|20
Belarus|BY|BYN|Br|НДС|20
Moldova|MD|MDL|L|TVA|20
Georgia|GE|GEL|₾|VAT|18
Armenia|AM|AMD|֏|VAT|20
Azerbaijan|AZ|AZN|₼|VAT|18
Kazakhstan|KZ|KZT|₸|НДС|12
Uzbekistan|UZ|UZS|soʻm|QQS|12
Kyrgyzstan|KG|KGS|сом|НДС|12
Tajikistan|TJ|TJS|SM|Tax|0
Turkmenistan|TM|TMT|m|Tax|0
Mongolia|MN|MNT|₮|VAT|10
China|CN|CNY|¥|VAT|13
Hong Kong|HK|HKD|HK$|Tax|0
Macau|MO|MOP|MOP$|Tax|0
Taiwan|TW|TWD|NT$|VAT|5
Japan|JP|JPY|¥|Consumption Tax|10
South Korea|KR|KRW|₩|VAT|10
Singapore|SG|SGD|S$|GST|9
Malaysia|MY|MYR|RM|SST|8
Indonesia|ID|IDR|Rp|PPN|11
Philippines|PH|PHP|₱|VAT|12
Thailand|TH|THB|฿|VAT|7
Vietnam|VN|VND|₫|VAT|10
Cambodia|KH|KHR|៛|VAT|10
Laos|LA|LAK|₭|VAT|10
Myanmar|MM|MMK|K|Tax|0
Brunei|BN|BND|B$|Tax|0
Maldives|MV|MVR|Rf|GST|8
Bhutan|BT|BTN|Nu.|GST|0
Australia|AU|AUD|A$|GST|10
New Zealand|NZ|NZD|NZ$|GST|15
Fiji|FJ|FJD|FJ$|VAT|15
Papua New Guinea|PG|PGK|K|GST|10
South Africa|ZA|ZAR|R|VAT|15
Nigeria|NG|NGN|₦|VAT|7.5
Kenya|KE|KES|KSh|VAT|16
Ghana|GH|GHS|₵|VAT|15
Ethiopia|ET|ETB|Br|VAT|15
Tanzania|TZ|TZS|TSh|VAT|18
Uganda|UG|UGX|USh|VAT|18
Rwanda|RW|RWF|FRw|VAT|18
Zambia|ZM|ZMW|ZK|VAT|16
Zimbabwe|ZW|USD|$|VAT|15
Botswana|BW|BWP|P|VAT|14
Namibia|NA|NAD|N$|VAT|15
Mozambique|MZ|MZN|MT|IVA|16
Angola|AO|AOA|Kz|IVA|14
Cameroon|CM|XAF|FCFA|TVA|19.25
Senegal|SN|XOF|CFA|TVA|18
Ivory Coast|CI|XOF|CFA|TVA|18
Mauritius|MU|MUR|₨|VAT|15
Seychelles|SC|SCR|₨|VAT|15
Somalia|SO|SOS|Sh|Tax|0
Djibouti|DJ|DJF|Fdj|TVA|10
Israel|IL|ILS|₪|VAT|18
Palestine|PS|ILS|₪|VAT|16
Other (US Dollar)|XX|USD|$|Tax|0
Other (Euro)|XE|EUR|€|Tax|0
`
  .trim()
  .split('\n')
  .map(row => {
    // The order of the names here has to match the order of the columns; a column put in between
    // would shift all fields after it. A text column that is absent becomes an empty string, while
    // the rate has no such default and would turn into NaN below. Blanks around a "|" aren't cut
    // off and would become part of the value, so a code with one would no longer equal the same
    // code elsewhere.
    const [n = '', iso = '', code = '', sym = '', tax = '', rate] = row.split('|')
    // The rate stays a percentage and may have decimals: "Trinidad and Tobago|TT|TTD|TT$|VAT|12.5"
    // gives 12.5, not 0.125. It needs a point as its decimal sign and no percent sign, since
    // Number makes NaN of "12,5" or "5%".
    return { n, iso, code, sym, tax, rate: Number(rate) }
  })
