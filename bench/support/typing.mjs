import { setTimeout as sleep } from 'node:timers/promises';
import { median } from './compare.mjs';

/** Types into a field of a page that records its delays, and returns their median. */
export async function type(page, field, keys = 'a') {
  await page.bringToFront();
  await page.waitForSelector(field);
  await page.focus(field);
  await page.evaluate(() => delays.splice(0));
  for (let press = 0; press < 60; press++) {
    await page.keyboard.press(keys[press % keys.length]);
    await sleep(20 + Math.random() * 16); // at any moment of a frame
  }
  return median(await page.evaluate(() => delays));
}
