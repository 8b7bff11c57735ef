import type { Page } from 'playwright'

/** Opens a screen by its tile, or from the Tools menu where it has none. */
export async function openScreen(page: Page, name: string) {
  const tile = page.locator('#nav .tile').getByText(name, { exact: true })
  if (!name.endsWith(' list')) return tile.first().click()
  await page.getByRole('menuitem', { name: 'Tools' }).click()
  await page.getByRole('menuitem', { name }).click()
}
