// Typing: from a key press to the frame that shows it, with 5,000 characters in the composer and an answer streaming.
// Against a text area alone on its page.
import { compare } from './support/compare.mjs';
import { openPage } from './support/page.mjs';
import { type } from './support/typing.mjs';

const { page: ours, close } = await openPage('bench/composer');
const bare = await ours.browser().newPage();
await bare.goto(`${ours.url()}#bare`);

await compare({
  name: 'key press to next paint',
  limit: 1.25,
  ours: () => type(ours, 'textarea'),
  bare: () => type(bare, 'textarea'),
});
await close();
