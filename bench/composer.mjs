// Typing: from a key press to the frame that shows it, with 5,000 characters in the composer and an answer streaming.
// Against a text area alone on its page.
import { setTimeout as sleep } from 'node:timers/promises';
import { compare, median } from './support/compare.mjs';
import { openPage } from './support/page.mjs';

const { page: ours, close } = await openPage('bench/composer');
const bare = await ours.browser().newPage();
await bare.goto(`${ours.url()}#bare`);

async function type(page) {
  await page.bringToFront();
  await page.waitForSelector('textarea');
  await page.focus('textarea');
  await page.evaluate(() => delays.splice(0));
  for (let key = 0; key < 60; key++) {
    await page.keyboard.press('a');
    await sleep(20 + Math.random() * 16); // at any moment of a frame
  }
  return median(await page.evaluate(() => delays));
}

await compare({ name: 'key press to next paint', limit: 1.25, ours: () => type(ours), bare: () => type(bare) });
await close();
