import type { Page } from 'puppeteer-core';

/** Chooses the last file in the open dialog. */
export async function chooseLastFile(page: Page): Promise<void> {
  const files = await page.waitForSelector('::-p-aria(Folder contents[role="listbox"])');
  // Looks in the list only, because the field for the type of files has options before there are any files.
  await files!.waitForSelector('::-p-aria([role="option"])');
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
}
