// Searching skills: from a key press to the frame that shows it, with 200 installed skills and 1,000 in the store.
// Against a text field alone on its page.
import { compare } from './support/compare.mjs';
import { openPage } from './support/page.mjs';
import { type } from './support/typing.mjs';

const { page: ours, close } = await openPage('bench/skillSearch');
const bare = await ours.browser().newPage();
await bare.goto(`${ours.url()}#bare`);

// Each letter changes what is found, and is taken away again.
const search = page => type(page, 'input', ['s', 'k', '7', 'Backspace', 'Backspace', 'Backspace']);
for (const tab of ['installed', 'store']) {
  await ours.bringToFront();
  if (tab === 'store') await ours.locator('::-p-aria([name="Store"][role="tab"])').click();
  await compare({
    name: `key press to next paint, ${tab} skills`,
    limit: 1.25,
    ours: () => search(ours),
    bare: () => search(bare),
  });
}
await close();
