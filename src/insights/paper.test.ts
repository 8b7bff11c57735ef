/*
 * Checks readPaper against invoices from many countries, each written as plain text beside one
 * string with the facts expected of it. A paper goes through linesOf and cellsOf, which give each
 * run of text a place as on a page. readPaper gets these cells and a new company, and its answer
 * is folded into a string of the same form as the expected one. The samples are therefore both the
 * data and the record of which layouts, languages and gaps are handled. A new layout needs just an
 * entry in PAPERS, with its columns lined up by character.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import type { Cell } from '../core/output/pdf/lines'
import { readPaper } from './paper'

/** Papers as suppliers of many countries write them, and what they say. Two spaces part the cells. */
const PAPERS: Readonly<Record<string, readonly [paper: string, says: string]>> = {
  'Emirates, plain': [
    `
Gulf Hardware Trading LLC
TAX INVOICE
TRN: 100234567800003
Invoice No: GH-2041                  Date: 05/03/2026
Bill to: Our Firm LLC                Due date: 04/04/2026
Description              Qty    Unit Price    VAT %    Amount
Steel brackets           10     126.00        5%       1,260.00
Wall plugs, box of 100   4      25.50         5%       102.00
                                Subtotal               1,362.00
                                VAT 5%                 68.10
                                Total AED              1,430.10`,
    'Gulf Hardware Trading LLC 100234567800003 GH-2041 2026-03-05 2026-04-04 AED 1362+68.1=1430.1: 10x126@5 4x25.5@5 ?supplier',
  ],
  'discount below the lines': [
    `
Al Noor Stationery
Tax Invoice                Invoice # 7781/26
Date 12 Mar 2026           TRN 100999888700003
S.No  Item                 Qty   Rate    Total
1     Copy paper A4        20    14.00   280.00
2     Toner black          2     210.00  420.00
                           Total          700.00
                           Discount       -70.00
                           Net amount     630.00
                           VAT @ 5%       31.50
                           Grand Total    AED 661.50`,
    'Al Noor Stationery 100999888700003 7781/26 2026-03-12 - AED 630+31.5=661.5: 20x14@5 2x210@5 1x-70@5 ?supplier',
  ],
  'India, two taxes and rounding': [
    `
Shree Ganesh Traders
GSTIN: 27ABCDE1234F1Z5
Tax Invoice
Invoice No.          Dated
SGT/25-26/118        7-Apr-2026
Description of Goods      HSN      Qty      Rate         Amount
Copper wire 2.5 sqmm      7408     100 Nos  1,260.00     1,26,000.00
Switch board              8537     3 Nos    333.33       999.99
                                   CGST 9%               11,430.00
                                   SGST 9%               11,430.00
                                   Round Off             0.01
                                   Total                 ₹ 1,49,860.00`,
    'Shree Ganesh Traders 27ABCDE1234F1Z5 SGT/25-26/118 2026-04-07 - INR 126999.99+22860=149859.99: 100x1260@18 3x333.33@18 ?supplier',
  ],
  'prices with tax': [
    `
City Supermarket
Receipt No: 000881      Date: 2026-02-28
Item              Qty   Price    Amount
Coffee            2     21.00    42.00
Cups              1     63.00    63.00
                  Total AED      105.00
                  VAT 5% included  5.00`,
    'City Supermarket - 000881 2026-02-28 - AED 100+5=105: 2x20@5 1x60@5 ?supplier',
  ],
  Germany: [
    `
Schrauben Müller GmbH
Rechnung
Rechnungsnummer: RE-2026-0117       Datum: 17.02.2026
USt-IdNr. DE123456789
Bezeichnung             Menge    Einzelpreis    Gesamt
Schrauben M8            1.000    0,12           120,00
Bohrmaschine            2        599,50         1.199,00
                                 Nettobetrag    1.319,00
                                 zzgl. 19% MwSt 250,61
                                 Gesamtbetrag   1.569,61 €`,
    'Schrauben Müller GmbH DE123456789 RE-2026-0117 2026-02-17 - EUR 1319+250.61=1569.61: 1000x0.12@19 2x599.5@19 ?supplier',
  ],
  France: [
    `
Papeterie Dubois SARL
FACTURE N° F2026-88        Date : 03/02/2026
Désignation          Qté    Prix unitaire    Montant HT
Cahiers              50     2,40             120,00
Stylos               100    0,85             85,00
                            Total HT         205,00
                            TVA 20%          41,00
                            Total TTC        246,00 €`,
    'Papeterie Dubois SARL - F2026-88 2026-02-03 - EUR 205+41=246: 50x2.4@20 100x0.85@20 ?supplier',
  ],
  'Arabic, from right to left': [
    `
مؤسسة النور للتجارة
فاتورة ضريبية
الرقم الضريبي 300123456700003
الفاتورة رقم: 5521        التاريخ: 2026/01/15
المبلغ        السعر       الكمية     البيان
500.00        50.00       10         كراسي
300.00        300.00      1          طاولة
800.00        المجموع الفرعي
120.00        ضريبة القيمة المضافة 15%
920.00 ر.س    الإجمالي`,
    'مؤسسة النور للتجارة 300123456700003 5521 2026-01-15 - SAR 800+120=920: 10x50@15 1x300@15 ?supplier',
  ],
  'Oman, three decimals': [
    `
Muscat Marine Supplies
Invoice Number : MM 445      Invoice Date : 09/01/2026
Description          Quantity    Price     Amount (OMR)
Rope 12 mm           7           1.250     8.750
Anchor               1           84.500    84.500
Sub Total            93.250
VAT (5%)             4.663
Total Amount (OMR)   97.913`,
    'Muscat Marine Supplies - MM 445 2026-01-09 - OMR 93.25+4.663=97.913: 7x1.25@5 1x84.5@5 ?supplier',
  ],
  'credit note': [
    `
Gulf Hardware Trading LLC
TAX CREDIT NOTE
Credit Note No: CN-55       Date: 10/03/2026
Description        Qty   Price     Amount
Steel brackets     2     126.00    -252.00
Subtotal           -252.00
VAT 5%             -12.60
Total AED          -264.60`,
    'credit Gulf Hardware Trading LLC - CN-55 2026-03-10 - AED 252+12.6=264.6: 2x126@5 ?supplier',
  ],
  'sums in a row of their own, and a payment': [
    `
Falcon Rent a Car
Tax Invoice      TRN 100444555600003
Invoice Date     Invoice No.
15-01-2026       FR/5540
Details                   Days Qty    Rate      Amount
Pickup 4x4 Hilux          3           200.00    600.00
with driver
Salik                     5           4.00      20.00
Total excl. VAT    VAT Amount    Total incl. VAT
620.00             31.00         AED 651.00
Paid               651.00`,
    'Falcon Rent a Car 100444555600003 FR/5540 2026-01-15 - AED 620+31=651: 3x200@5 5x4@5 ?supplier',
  ],
  'lines with several rates': [
    `
Fresh Foods LLC
TRN 100777000100003     Invoice No INV-31     Date 01.03.2026
Item               Qty    Price     Disc.    Tax %    Tax      Amount incl. tax
Water 1.5 l        100    1.00      10.00    5        4.50     94.50
Export basket      2      50.00     0.00     0        0.00     100.00
                                             Taxable amount    190.00
                                             Total VAT         4.50
                                             Invoice total     194.50 AED`,
    'Fresh Foods LLC 100777000100003 INV-31 2026-03-01 - AED 190+4.5=194.5: 100x0.9@5 2x50@0 ?supplier',
  ],
  'freight, and a foreign currency beside the own': [
    `
Shenzhen Bright Lighting Co., Ltd
COMMERCIAL INVOICE
Invoice No.: SB20260114     Date: Jan 14, 2026
Description            Quantity    Unit Price    Amount
LED panel 60x60        200 PCS     USD 12.50     USD 2,500.00
LED driver             200 PCS     USD 3.10      USD 620.00
Subtotal               USD 3,120.00
Freight                USD 180.00
Total                  USD 3,300.00
Equivalent in AED at 3.6725: 12,119.25`,
    'Shenzhen Bright Lighting Co., Ltd - SB20260114 2026-01-14 - USD 3300+0=3300: 200x12.5@0 200x3.1@0 1x180@0 ?supplier',
  ],
  'Pakistan, without tax': [
    `
Karachi Cotton Mills
NTN 1234567-8
Bill No. 904          Date 3/2/26
Particulars           Qty     Rate     Amount
Grey cloth            1,500   185/-    2,77,500/-
Total                         PKR      2,77,500/-`,
    'Karachi Cotton Mills 1234567-8 904 2026-02-03 - PKR 277500+0=277500: 1500x185@0 ?supplier',
  ],
  'America, where the month comes first': [
    `
Acme Software Inc.
Invoice number  A-1009       Date of issue  02/03/2026
Date due  02/28/2026
Description         Qty    Unit price    Amount
Team plan           5      $20.00        $100.00
Subtotal            $100.00
Total               $100.00
Amount due          $100.00 USD`,
    'Acme Software Inc. - A-1009 2026-02-03 2026-02-28 USD 100+0=100: 5x20@0 ?supplier',
  ],
  'a bill of a utility, without lines': [
    `
Power and Water Authority
Tax Invoice    Invoice No 99120031    Issue Date 31/01/2026
Electricity                   410.22
Water                         88.10
Total before VAT              498.32
VAT 5%                        24.92
Total due AED                 523.24`,
    'Power and Water Authority - 99120031 2026-01-31 - AED 498.32+24.92=523.24: ?supplier,lines',
  ],
  'an older balance that is owed, too': [
    `
Desert Telecom
Tax invoice    Invoice No DT-8    Date 01/02/2026
Description        Amount
Internet 500M      350.00
Subtotal           350.00
VAT 5%             17.50
Total AED          367.50
Previous balance   100.00
Amount due         467.50`,
    'Desert Telecom - DT-8 2026-02-01 - AED 350+17.5=367.5: 1x350@5 ?supplier',
  ],
  'sums that disagree': [
    `
Careless Supplies
Invoice No 12      Date 01/02/2026
Description        Qty   Price     Amount
Paint              3     10.00     30.00
Subtotal           30.00
VAT 5%             1.50
Total AED          41.50`,
    'Careless Supplies - 12 2026-02-01 - AED 30+1.5=41.5: ?supplier,total,lines',
  ],
  'a digit that nobody can read': [
    `
Old Printer LLC
Invoice No 1\uFFFD3      Date 01/02/2026
Description        Qty   Price     Amount
Paint              3     10.00     \uFFFD0.00
Total AED          \uFFFD1.50`,
    'Old Printer LLC - - 2026-02-01 - AED 0+0=0: ?supplier,number,total,lines',
  ],
  'two tax numbers and two currencies': [
    `
North Star Freight
TRN 100000000100003    Customer TRN 100000000200003
Invoice No NS-7        Date 01/02/2026
Description        Amount USD    Amount AED
Air freight        100.00        367.25
Total              100.00        367.25`,
    'North Star Freight - NS-7 2026-02-01 - - 367.25+0=367.25: 1x367.25@0 ?trn,supplier,cur',
  ],
  'no table head, but a sum for each line': [
    `
Quick Repairs
Invoice: 77        Invoice No: QR-77       Date: 5th March 2026
Repair of door                100.00
Call-out                      50.00
Total AED                     150.00`,
    'Quick Repairs - QR-77 2026-03-05 - AED 150+0=150: ?supplier,lines',
  ],
  'descriptions of several lines, on two pages': [
    `
Tower Facilities Management LLC
Tax Invoice        Page 1 of 2
Invoice No TF-1    Date 28/02/2026
Description                    Qty    Rate      Amount
Cleaning of the offices        1      900.00    900.00
on floors 3 and 4
Window cleaning                2      150.00    300.00
Tower Facilities Management LLC
Page 2 of 2
Description                    Qty    Rate      Amount
Pest control                   1      250.00    250.00
Sub-total                      1,450.00
VAT (5.00%)                    72.50
Total payable                  AED 1,522.50`,
    'Tower Facilities Management LLC - TF-1 2026-02-28 - AED 1450+72.5=1522.5: 1x900@5 2x150@5 1x250@5 ?supplier',
  ],
  'Saudi Arabia, in two languages': [
    `
Riyadh Office Furniture شركة أثاث الرياض
Tax Invoice فاتورة ضريبية
Invoice Number رقم الفاتورة      1043
Issue Date تاريخ الإصدار         2026-02-11
VAT Number                       310123456700003
Description الوصف      Qty الكمية    Unit price سعر الوحدة    Total المجموع
Desk 160               2             750.00                   1,500.00
Total excluding VAT    الإجمالي غير شامل الضريبة    SAR 1,500.00
Total VAT              مجموع ضريبة القيمة المضافة   SAR 225.00
Total amount due       إجمالي المبلغ المستحق        SAR 1,725.00`,
    'Riyadh Office Furniture شركة أثاث الرياض 310123456700003 1043 2026-02-11 - SAR 1500+225=1725: 2x750@15 ?supplier',
  ],
  Spain: [
    `
Cerámicas Vega S.L.
Factura Nº: 26/0091       Fecha: 14/02/2026
Concepto           Cant.    Precio    Importe
Azulejo blanco     40       12,50     500,00
Base imponible     500,00 €
IVA 21%            105,00 €
Total              605,00 €`,
    'Cerámicas Vega S.L. - 26/0091 2026-02-14 - EUR 500+105=605: 40x12.5@21 ?supplier',
  ],
  'India, a discount and the tax of another state': [
    `
Bharat Pumps Pvt Ltd
GSTIN 24AAACB1234C1ZP
Invoice No: BP/0091       Invoice Date: 15-Mar-26
Item Description     HSN     Qty    Rate        Discount    Taxable Value
Pump 5 HP            8413    2      25,000.00   2,500.00    47,500.00
Total Taxable Value          47,500.00
IGST @18%                    8,550.00
Grand Total                  Rs. 56,050.00`,
    'Bharat Pumps Pvt Ltd 24AAACB1234C1ZP BP/0091 2026-03-15 - - 47500+8550=56050: 2x23750@18 ?supplier,cur',
  ],
  'amounts in brackets are taken off': [
    `
Lube Centre
Tax Invoice No. 3310       Date 03-Mar-2026
Product             Qty     Price     Amount
Engine oil 5W30     6       80.00     480.00
Loyalty             1       30.00     (30.00)
Total excl. VAT     450.00
VAT 5%              22.50
Total incl. VAT     472.50 Dhs`,
    'Lube Centre - 3310 2026-03-03 - AED 450+22.5=472.5: 6x80@5 1x-30@5 ?supplier',
  ],
  'Kuwait, with Arabic digits': [
    `
مطبعة الخليج
رقم الفاتورة: ٣٣١       التاريخ: ٠٥/٠٢/٢٠٢٦
الإجمالي      السعر      الكمية     الوصف
١٢٫٥٠٠        ٠٫١٢٥      ١٠٠        بطاقات
١٢٫٥٠٠        الإجمالي`,
    'مطبعة الخليج - 331 2026-02-05 - - 12.5+0=12.5: 100x0.125@0 ?supplier,cur',
  ],
  'tax that is told, but not how much': [
    `
Vague Traders
Invoice No V-1     Date 01/02/2026
Description        Qty   Price     Amount
Paint              3     10.00     30.00
VAT 5%             see below
Total AED          30.00`,
    'Vague Traders - V-1 2026-02-01 - AED 30+0=30: 3x10@0 ?supplier,total',
  ],
  'a quotation from an order number': [
    `
Parts Direct
Order No 5512          Customer no 88
Date 01/02/2026        Delivery date 09/02/2026
Description        Qty   Price     Amount
Filter             3     10.00     30.00
Total AED          30.00`,
    'Parts Direct - - 2026-02-01 - AED 30+0=30: 3x10@0 ?supplier,number',
  ],
  Turkey: [
    `
Anadolu Tekstil A.Ş.
Fatura No: ANT2026000000017      Tarih: 20.02.2026
Açıklama          Miktar    Birim Fiyat    Tutar
Havlu 50x90       1.200     35,00          42.000,00
Ara Toplam        42.000,00 TRY
KDV %10           4.200,00 TRY
Genel Toplam      46.200,00 TRY`,
    'Anadolu Tekstil A.Ş. - ANT2026000000017 2026-02-20 - TRY 42000+4200=46200: 1200x35@10 ?supplier',
  ],
  'a quantity that isn’t there': [
    `
Smart Fix Maintenance Services        TAX INVOICE
Invoice No. SF-301                    Date 01/10/2026
Description             Qty    Amount
AC service, split unit  4      600.00
Gas refill                     240.00
Total excl. VAT         840.00
VAT 5%                  42.00
Total AED               882.00`,
    'Smart Fix Maintenance Services - SF-301 2026-10-01 - AED 840+42=882: 4x150@5 1x240@5 ?supplier,lines',
  ],
  'columns that stand close together, and units in one of their own': [
    `
Al Noor Stationery TRN 100999888700003
Tax Invoice No. 7781       Date 12 Mar 2026
Item              Qty Price     Amount    Unit
Toner black       2 210.00      420.00
Copy paper A4     20  14.00     280.00
Whiteboard        1   80.00     80.00     pcs
Total before VAT  780.00
VAT 5%            39.00
Total AED         819.00`,
    'Al Noor Stationery 100999888700003 7781 2026-03-12 - AED 780+39=819: 2x210@5 20x14@5 1x80@5 ?supplier',
  ],
  'discounts in percent, and a tax for each line': [
    `
Bazaar Wholesale
Invoice No: BW/88       Invoice Date: 30-09-2026
#    Item         Qty         Unit    Rate     Disc %    Net      VAT 5%    Total
1    Article A    10 pcs              10.00    10        90.00    4.50      94.50
2    Article B    2 pcs               20.00    5         38.00    1.90      39.90
Total before VAT    128.00
VAT                 6.40
Invoice Total AED   134.40`,
    'Bazaar Wholesale - BW/88 2026-09-30 - AED 128+6.4=134.4: 10x9@5 2x19@5 ?supplier',
  ],
  'rent, without a table': [
    `
Marina Heights Properties     TAX INVOICE
No.      MHP–0093
Date     01-Oct-2026
Office 1204, October to December    45,000.00
VAT 5%                              2,250.00
Total payable                       AED 47,250.00`,
    'Marina Heights Properties - MHP-0093 2026-10-01 - AED 45000+2250=47250: ?supplier,lines',
  ],
  'Arabic, with a rate between the label and its amount': [
    `
شركة الواحة للمواد الغذائية
رقم الفاتورة: 2207       التاريخ: 2026/06/11
المبلغ        السعر       الكمية     البيان
2,730.00      182.00      15         أرز بسمتي
2,730.00      المجموع الفرعي
ضريبة القيمة المضافة 409.50 %15
3,139.50 ر.س  الإجمالي`,
    'شركة الواحة للمواد الغذائية - 2207 2026-06-11 - SAR 2730+409.5=3139.5: 15x182@15 ?supplier',
  ],
  'dinars by their short name': [
    `
Gulf Star Est.
Invoice No. 3381          Date: 2026-03-02
Item      Qty   Price KD   Total KD
Filter    12    1.250      15.000
Oil 5L    4     6.750      27.000
                Total KD   42.000`,
    'Gulf Star Est. - 3381 2026-03-02 - KWD 42+0=42: 12x1.25@0 4x6.75@0 ?supplier',
  ],
  'an item that is called like a sum': [
    `
Survey Shop
Invoice No SS-9     Date 01/02/2026
Description          Qty   Price       Amount
Total station        1     9,000.00    9,000.00
Tax stamps           10    5.00        50.00
Total                AED   9,050.00`,
    'Survey Shop - SS-9 2026-02-01 - AED 9050+0=9050: 1x9000@0 10x5@0 ?supplier',
  ],
}

/**
 * Cuts a line where two or more spaces stand and keeps words with a single space between them
 * together. Each character counts as 5 wide, so texts that line up in the sample overlap in from
 * and to as well. In the stationery paper with close columns, "Qty Price" starts at character 18
 * and becomes one cell from 90 to 135, and "2 210.00" below it one from 90 to 130. The row with
 * wider gaps gives two cells instead, "20" from 90 to 100 and "14.00" from 110 to 135. Places
 * follow the order of the string, also in Arabic papers.
 */
const cellsOf = (line: string): Cell[] =>
  [...line.matchAll(/\S+(?: \S+)*/g)].map(({ 0: text, index }) => ({
    text,
    from: index * 5,
    to: (index + text.length) * 5,
  }))

/**
 * Gives one array of cells for each line, from top to bottom. The line break that opens each
 * sample makes an empty first line, which has no cells and is dropped like any blank one. That
 * matters because readPaper looks for a value right below its label in the very next line. In the
 * Indian paper "Invoice No." lies from 0 to 55 and "SGT/25-26/118" below it from 0 to 65, so they
 * overlap; an empty line between them would hide the number. Pages aren't parted either: the
 * second simply follows the first.
 */
const linesOf = (paper: string) =>
  paper
    .split('\n')
    .map(cellsOf)
    .filter(cells => cells.length)

/**
 * Rounds to thousandths, so that remainders of binary fractions don't reach the compared string.
 * Three decimals are what the papers in Omani rials and Kuwaiti dinars need, such as a tax of
 * 4.663 or a price of 0.125. The result is a number and not a text, so closing zeros vanish:
 * 1,430.10 is expected as 1430.1 and 12.500 as 12.5. A price with more decimals is cut as well,
 * 33.33333 to 33.333, and a deviation below half a thousandth may go unnoticed.
 */
const r = (value: number) => Math.round(value * 1000) / 1000

// Each entry of PAPERS becomes a test of its own, so one paper that fails doesn't hide the others.
// Object.entries gives pairs of a name and its tuple, and test.each spreads such a pair over the
// two parameters. The name fills the %s of the title and isn't needed inside, hence the
// underscore; the tuple is taken apart into the sample and its expected string. As the names are
// keys of an object, they have to differ from each other.
test.each(Object.entries(PAPERS))('reads a paper: %s', (_, [paper, says]) => {
  // A new company gives readPaper no supplier to recognise, which is why each expected string has
  // supplier among its doubts. The name in it comes from the first cell that looks like one; with
  // a known supplier it would come from that supplier's record. The company's own currency doesn't
  // fill a gap either: the Indian paper with "Rs." and the Kuwaiti one without a mark expect a
  // dash and the doubt cur. A field that isn't taken out here isn't compared, so a new one has to
  // be added here and to the facts below.
  const { credit, supplier, trn, number, date, due, cur, net, tax, total, lines, charges, unsure } = readPaper(
    newCompany({}),
    linesOf(paper),
  )
  // Writes each item as quantity, price and tax rate, with the charges after the lines. Both look
  // alike, so the string doesn't tell in which of the two an item was found. Prices are expected
  // without tax and after a discount: two coffees at 21.00 with 5% included are 2x20@5, and ten
  // articles at 10.00 less 10% are 10x9@5. Something taken off has a negative price, as in
  // 1x-70@5. The rate is printed as it comes, without rounding, and descriptions don't appear at
  // all.
  const items = [...lines, ...charges].map(line => `${r(line.qty)}x${r(line.price)}@${line.tax}`)
  // Looks like a sum but only shows what was read: the careless paper expects 30+1.5=41.5 together
  // with the doubt total. Sums that can't be read are expected as 0. The total is the one before
  // rounding, so the Indian paper with two taxes of 11,430.00 gives 126999.99+22860=149859.99,
  // although it prints 149,860.00 after a round-off of 0.01. Credit notes have positive sums here
  // even where the paper prints -264.60, and an older balance stays out: 367.5 is expected, not
  // 467.50.
  const sums = `${r(net)}+${r(tax)}=${r(total)}:`
  // The order is fixed, and a dash holds the place of a missing tax number, number, date, due date
  // or currency. Without it, a paper with just one day couldn't show whether that was read as the
  // date or as the due date. In the American paper "- A-1009 2026-02-03 2026-02-28 USD" says: no
  // tax number, then number, date, due date and currency. The word credit and the supplier have no
  // dash; they drop out when false or empty.
  const facts = [
    credit && 'credit',
    supplier,
    trn || '-',
    number || '-',
    date || '-',
    due || '-',
    cur || '-',
    sums,
    ...items,
  ]
  // The question mark is there even without a doubt, so a reading that is sure of everything would
  // end in a bare one. The doubts keep the order in which readPaper adds them: trn, supplier,
  // number, date, cur, total, lines. Moving one of its checks therefore changes these strings,
  // though the reading stays the same. Comparing a single string shows the whole reading of a
  // failed paper at once, next to the expected one.
  expect([...facts.filter(Boolean), `?${unsure.join()}`].join(' ')).toBe(says)
})
