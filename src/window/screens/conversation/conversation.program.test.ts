/*
 * Drives the built page in a real browser and measures in pixels what a reader would see:
 * following an answer, loading earlier messages, jumping by the rail, folding, and searching code.
 * The tests share one page, and each begins by opening its own conversation. Functions given to
 * `evaluate` run inside the page, so they see its globals and the arguments passed to them, but no
 * variables of this module. Most checks first wait for the view to rest, then compare positions
 * before and after a step.
 */
import { openConversationPage } from '@support/builtPage';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let page: Page;
let close: () => Promise<void>;

beforeAll(async () => {
  // The brackets are needed: a statement that starts with a brace would be read as a block.
  ({ page, close } = await openConversationPage());
  // English is set because the tests find buttons by their English labels.
  await page.evaluate(() => window.conversation.look('light', 'en'));
});
afterAll(() => close());

/**
 * Mixes text, a formula, code, a table and a list, so that answers contain parts of very different
 * kinds and heights.
 */
const CHAPTER =
  'Some **text** with $x^2$ in it.\n\n```js\nconst a = 1;\n```\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n- one\n- two\n\n';
/**
 * The id matters: the tests find messages on the page and in the store by it.
 */
const message = (id: string, type: string, content: string, metadata = {}) => ({
  id,
  type,
  content,
  metadata,
  timestamp: 1,
});
/**
 * Two messages for each turn. The answers are 1, 2 and 3 chapters long in rotation, so the turns
 * differ in height.
 */
const talk = (turns: number) =>
  Array.from({ length: turns }, (_, index) => [
    message(`question-${index}`, 'user', `Question ${index}`),
    message(`answer-${index}`, 'assistant', CHAPTER.repeat(1 + (index % 3))),
  ]).flat();

const open = async (messages: object[], options = {}) => {
  // Resolves once the scroller exists. Content may still be loading then, which is why many tests
  // call `settled` next.
  await page.evaluate((...args) => window.conversation.open(...(args as [any, any])), messages, options);
  await page.waitForSelector('[data-conversation-scroller]');
};
/** What loads late changes the height, and the browser scrolls in a thread of its own. Waits until neither happens. */
const settled = () =>
  page.evaluate(async () => {
    const scroller = document.querySelector('[data-conversation-scroller]')!;
    let before = '';
    // Counts frames in a row without a change. Any change of position or height sets the count
    // back to 0, so twelve quiet frames are needed, and a view that never rests runs into the
    // test's timeout.
    for (let still = 0; still < 12; ) {
      await window.conversation.frame();
      const now = `${scroller.scrollTop} ${scroller.scrollHeight}`;
      still = now === before ? still + 1 : 0;
      before = now;
    }
  });
/**
 * How far the view is from the top, and how much is left below it; 0 below means the end is in
 * view.
 */
const position = () =>
  page.$eval('[data-conversation-scroller]', scroller => ({
    top: scroller.scrollTop,
    below: Math.round(scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight),
  }));

/** What was drawn last may have come between two frames. The view follows with the next one. */
const showsEnd = () =>
  page.waitForFunction(
    () => {
      const { scrollHeight, scrollTop, clientHeight } = document.querySelector('[data-conversation-scroller]')!;
      // Less than one pixel rather than 0, as scroll positions can be fractions.
      return scrollHeight - scrollTop - clientHeight < 1;
    },
    { timeout: 3000 },
  );

/** Writes an answer on, piece by piece. Gives by how many pixels what stands in the middle of the window has moved. */
const grow = (chapters: [from: number, to: number], pieces: number) =>
  page.evaluate(
    async (chapter, [from, to], pieces) => {
      const text = chapter.repeat(to);
      // The answer must already hold `from` chapters; writing goes on from there. `grow([0, 10],
      // 20)` adds half a chapter with each piece.
      const start = chapter.length * from;
      // Kept as an element, not looked up again, so that the result also shows whether it
      // survived.
      const read = document.elementFromPoint(500, 250)!;
      const { top } = read.getBoundingClientRect();
      let moved = 0;
      for (let piece = 1; piece <= pieces; piece += 1) {
        window.conversation.update('growing', text.slice(0, start + ((text.length - start) * piece) / pieces));
        await window.conversation.frame();
        // Keeps the largest shift, so a jump that is undone a frame later still counts.
        moved = Math.max(moved, Math.abs(read.getBoundingClientRect().top - top));
      }
      // If the element was replaced, its position says nothing. NaN fails both `toBe(0)` and
      // `toBeLessThan`.
      return read.isConnected ? moved : Number.NaN;
    },
    CHAPTER,
    chapters,
    pieces,
  );

test('the view follows an answer until its reader scrolls up, and comes back on request', async () => {
  // The id `growing` is the one that `grow` writes to.
  const answer = message('growing', 'assistant', '', { isStreaming: true });
  await open([...talk(3), message('last', 'user', 'Go on'), answer], { isStreaming: true });
  await grow([0, 10], 20);
  await showsEnd();

  // The wheel acts where the pointer is, so it has to be over the conversation first.
  await page.mouse.move(500, 250);
  await page.mouse.wheel({ deltaY: -600 });
  await settled();
  // Fifty more chapters arrive below while the reader stays above, and not a single pixel may
  // move.
  expect(await grow([10, 60], 60)).toBe(0);
  expect((await position()).below).toBeGreaterThan(1000);

  await page.click('[aria-label="New text below"]');
  // The button goes away when the end is reached. Only then does the next piece show whether
  // following has resumed.
  await page.waitForFunction(() => !document.querySelector('[aria-label="New text below"]'));
  await grow([60, 61], 1);
  await showsEnd();

  await page.mouse.wheel({ deltaY: -600 });
  // Nothing new has come since, so the button has its other label.
  await page.waitForSelector('[aria-label="Go to the end"]');
  await page.keyboard.press('End');
  await grow([61, 70], 20);
  await showsEnd();
});

test('content that changes its size while it loads leads nobody away from the end', async () => {
  await open(talk(4));
  await settled();
  // Sets the padding of the last text to each height in turn, one frame apart, as a late picture
  // would change it.
  const resize = (...heights: number[]) =>
    page.evaluate(async heights => {
      const text = [...document.querySelectorAll<HTMLElement>('.markdown-content')].at(-1)!;
      for (const height of heights) {
        text.style.paddingBottom = `${height}px`;
        await window.conversation.frame();
      }
    }, heights);
  await resize(400);
  await settled();
  // Shrinking makes the browser pull the position back, and growing again leaves a gap below.
  // Neither may be taken for a reader who scrolled away.
  await resize(0, 60);
  await settled();
  expect(await position()).toMatchObject({ below: 0 });
});

/** Turns get their height when they come near, so the top is reached in steps. */
const scrollUp = () =>
  page.evaluate(async () => {
    const scroller = document.querySelector('[data-conversation-scroller]')!;
    while (scroller.scrollTop > 90) {
      // Steps of 500 that end at 90: from 1200 the stops are 700, 200 and 90. `readOn` then goes
      // to 60.
      scroller.scrollTop = Math.max(90, scroller.scrollTop - 500);
      await window.conversation.frame();
      await window.conversation.frame();
    }
  });

/** Goes on to where the page before is fetched. Gives by how many pixels that moves what is read. */
const readOn = () =>
  page.evaluate(async () => {
    const offset = () => window.conversation.store.getState().cowork.currentSession!.messagesOffset;
    // Read before scrolling. If the page came in first, the loop below would wait for a change
    // that is already over.
    const before = offset();
    document.querySelector('[data-conversation-scroller]')!.scrollTop = 60;
    // Remembers the id instead of the element, so the message is found again even if it was drawn
    // anew.
    const { messageId } = document.elementFromPoint(500, 250)!.closest<HTMLElement>('[data-message-id]')!.dataset;
    const top = () => document.querySelector(`[data-message-id="${messageId}"]`)!.getBoundingClientRect().top;
    const topBefore = top();
    while (offset() === before) await window.conversation.frame();
    // The store changes before the screen does; this frame lets the new messages be drawn.
    await window.conversation.frame();
    return Math.abs(top() - topBefore);
  });

test('earlier messages come in above without moving what is read', async () => {
  await open(talk(60));
  await settled();
  await scrollUp();
  expect(await readOn()).toBeLessThan(1);
  // Messages that come in above are not news below.
  expect(await page.$('[aria-label="New text below"]')).toBeNull();
});

test('who scrolls on while earlier messages come in is not thrown back', async () => {
  await open(talk(60));
  await settled();
  await scrollUp();
  const moved = await page.evaluate(async () => {
    const { frame, store } = window.conversation;
    const offset = () => store.getState().cowork.currentSession!.messagesOffset;
    const scroller = document.querySelector('[data-conversation-scroller]')!;
    const before = offset();
    scroller.scrollTop = 0;
    const read = document.elementFromPoint(500, 250)!;
    // Waits by timers, not frames, to act as soon as the store has changed, possibly before the
    // new messages are drawn.
    while (offset() === before) await new Promise(resolve => setTimeout(resolve));
    scroller.scrollTop -= 100;
    // Measured after the test's own scrolling, so what is found later is movement the reader did
    // not cause.
    const { top } = read.getBoundingClientRect();
    // Ten frames give a late correction of the position time to show itself.
    for (let frames = 0; frames < 10; frames += 1) await frame();
    return Math.abs(read.getBoundingClientRect().top - top);
  });
  expect(moved).toBeLessThan(1);
});

test('a long turn gets its beginning without moving or folding what is read in it', async () => {
  const turns = talk(24);
  const calls = Array.from({ length: 60 }, (_, index) => [
    message(`call-${index}`, 'tool_use', '', { toolName: 'exec', toolUseId: `${index}` }),
    message(`result-${index}`, 'tool_result', `output ${index}`, { toolUseId: `${index}` }),
  ]).flat();
  // The long turn has 120 messages of calls and results, with 20 short turns before it and 4
  // after.
  const messages = [...turns.slice(0, 40), message('long', 'user', 'Do it all'), ...calls, ...turns.slice(40)];
  // The first result comes without its call.
  await open(messages, { page: messages.length - messages.findIndex(({ id }) => id === 'result-5') });
  await settled();
  await scrollUp();
  // Unfolded before the beginning is loaded. If React mounted the row anew, it would be folded
  // again afterwards.
  await page.click('[data-message-id="call-8"] button');
  expect(await readOn()).toBeLessThan(1);
  const unfolded = await page.$$eval('[aria-expanded="true"]', rows =>
    rows.map(row => row.closest<HTMLElement>('[data-message-id]')!.dataset.messageId),
  );
  expect(unfolded).toEqual(['call-8']);
});

/** Numbers of the questions that are loaded. */
const numbers = () =>
  page.evaluate(() =>
    window.conversation.store.getState().cowork.currentSession!.messages.map(({ id }) => Number(id.split('-')[1])),
  );
const shownQuestion = (number: number) =>
  page.waitForFunction(
    id => {
      // A question that is not drawn yet has no rectangle; top is undefined and the waiting goes
      // on.
      const { top } = document.querySelector(`[data-rail-message-id="${id}"]`)?.getBoundingClientRect() ?? {};
      return top !== undefined && Math.abs(top) < 2;
    },
    {},
    `question-${number}`,
  );

test('a line of the rail leads to any turn, from where one reads on to the end', async () => {
  await open(talk(5000));
  const rail = await page.waitForSelector('[role="toolbar"]');
  // For 5000 turns the rail may draw only a small part of its lines.
  expect((await page.$$('[data-line]')).length).toBeLessThan(100);
  await rail!.evaluate(element => element.scrollTo(0, 0));
  await (await page.waitForSelector('[data-line="9"]'))!.click();
  await shownQuestion(9);

  // Added at the end while the reader is far away, so it must be announced and not shown.
  await page.evaluate(news => window.conversation.add(news as any), message('news', 'assistant', 'News'));
  await page.waitForSelector('[aria-label="New text below"]');
  await page.mouse.move(400, 300);
  // Scrolls on until question 100 or a later one is loaded, with a pause for each page to arrive.
  while (((await numbers()).at(-1) ?? 0) < 100) {
    await page.mouse.wheel({ deltaY: 3000 });
    await new Promise(resolve => setTimeout(resolve, 50));
  }
  const read = await numbers();
  // Each number must appear twice in a row: starting at 7, the list is 7, 7, 8, 8. A gap, a
  // repeated page or a wrong order breaks this.
  expect(read).toEqual(read.map((_, position) => read[0]! + Math.floor(position / 2)));

  await page.keyboard.press('End');
  await page.waitForFunction(() => document.body.textContent.includes('News'));
  await showsEnd();
  expect(await page.$('[aria-label="Go to the end"]')).toBeNull();
}, 60_000);

test('the rail is used by keyboard, and a message that is gone leaves the view where it is', async () => {
  await open(talk(200));
  await page.focus('[data-line="199"]');
  for (let line = 198; line >= 192; line -= 1) {
    await page.keyboard.press('ArrowUp');
    await page.waitForSelector(`[data-line="${line}"]:focus`);
  }
  await page.keyboard.press('Enter');
  await shownQuestion(192);

  await page.evaluate(() => window.conversation.remove('question-0'));
  await page.keyboard.press('Home');
  await page.waitForSelector('[data-line="0"]:focus');
  // Taken before the jump, to show below that the failed jump loaded nothing else.
  const before = await numbers();
  await page.keyboard.press('Enter');
  await page.waitForFunction(
    () => document.querySelector('[data-line="0"]')!.getAttribute('aria-label') !== 'Question 0',
  );
  expect(await numbers()).toEqual(before);
});

test('files that were made earlier get their cards when their turn comes in', async () => {
  const made = message('made', 'assistant', 'See [it](notes/report.md).');
  await open([message('first', 'user', 'Make it'), made, ...talk(20)]);
  await settled();
  await scrollUp();
  // Fetches the page before; the second `scrollUp` then brings its turns near enough to be drawn.
  await readOn();
  await scrollUp();
  // `FileCard` puts the whole path into its title, so this finds the card and shows that the
  // relative link was resolved.
  await page.waitForSelector('[title="/home/mia/site/notes/report.md"]');
});

test('an answer stays in its place when its turn ends and while the next one is sent', async () => {
  await open([message('u', 'user', 'Do it'), message('a', 'assistant', 'Done.')], { isStreaming: true });
  const heights = await page.evaluate(async () => {
    const measured: number[] = [];
    // Stands for the end of a turn and the sending of the next one.
    for (const isStreaming of [true, false, true]) {
      window.conversation.store.dispatch(window.conversation.actions.setStreaming(isStreaming));
      await window.conversation.frame();
      measured.push(document.querySelector('[data-turn-index="0"]')!.clientHeight);
    }
    return measured;
  });
  // One distinct height means that neither switch moved the answer.
  expect(new Set(heights).size).toBe(1);
});

test('another language is that of the whole conversation at once', async () => {
  // A result without its call, with two lines, so its summary holds a word that differs by
  // language.
  await open([message('result', 'tool_result', 'a\nb')]);
  await page.evaluate(() => window.conversation.look('light', 'zh'));
  await page.waitForFunction(() => document.body.textContent.includes('2 行'));
  await page.evaluate(() => window.conversation.look('light', 'en'));
  await page.waitForFunction(() => document.body.textContent.includes('2 lines'));
});

test('a thought shows its newest line until its reader scrolls away', async () => {
  const thinking = { isThinking: true, isStreaming: true };
  await open([message('u', 'user', 'Think'), message('growing', 'assistant', '', thinking)], { isStreaming: true });
  const think = (lines: number) =>
    page.evaluate(async lines => {
      // `update` replaces the whole text, so the argument is the total number of lines, not an
      // addition.
      window.conversation.update('growing', 'A thought\n'.repeat(lines));
      await window.conversation.frame();
      // The thought's box lies inside the scroller and both have this class; the nested selector
      // picks the inner one.
      const { scrollTop, scrollHeight, clientHeight } = document.querySelector('.overflow-y-auto .overflow-y-auto')!;
      return { scrollTop, below: scrollHeight - scrollTop - clientHeight };
    }, lines);
  await think(50);
  expect((await think(100)).below).toBeLessThan(1);
  await page.$eval('.overflow-y-auto .overflow-y-auto', box => box.scrollTo(0, 10));
  // The scroll event must have been handled before more text comes, or the box would still follow.
  await settled();
  expect(await think(150)).toMatchObject({ scrollTop: 10 });
});

test('folded calls that do not fill the window bring their question in', async () => {
  const calls = Array.from({ length: 20 }, (_, index) => [
    message(`call-${index}`, 'tool_use', '', { toolName: 'exec', toolUseId: `${index}` }),
    message(`result-${index}`, 'tool_result', 'ok', { toolUseId: `${index}` }),
  ]);
  // Nobody scrolls here: the earlier page with the question has to be fetched because the folded
  // rows leave room.
  await open([message('question', 'user', 'The question'), ...calls.flat()]);
  await page.waitForFunction(() => document.body.textContent.includes('The question'));
});

test('what is unfolded stays where it was pressed', async () => {
  const output = 'line\n'.repeat(300);
  await open([
    ...talk(4),
    message('call', 'tool_use', '', { toolName: 'exec', toolInput: { command: 'make' }, toolUseId: 'a' }),
    message('result', 'tool_result', output, { toolUseId: 'a' }),
  ]);
  await settled();
  // The last folded button belongs to the call at the end, where unfolding would tempt the view to
  // follow.
  const row = (await page.$$('button[aria-expanded="false"]')).at(-1)!;
  const before = await row.boundingBox();
  await row.click();
  await settled();
  expect(await row.boundingBox()).toEqual(before);
  // The line break at the end of the output does not count as a further line.
  expect(await page.evaluate(() => document.body.textContent)).toContain('300 lines');
  expect(await page.$('[aria-label="New text below"]')).toBeNull();
});

test('a broken message costs its turn the looks, and nothing else', async () => {
  // Missing metadata, an empty picture entry, HTML with broken and recursive formulas, and a call
  // whose name and input have the wrong types, between two good messages.
  await open([
    message('a', 'user', 'Before'),
    { ...message('b', 'assistant', 'fine'), metadata: null },
    message('c', 'user', 'Broken', { imageAttachments: [null] }),
    message('d', 'assistant', '<img src=x onerror="alert(1)"> and $\\frac{1$ and $\\def\\a{\\a\\a}\\a$'),
    message('e', 'tool_use', '', { toolName: 7, toolInput: 'x' }),
    message('f', 'user', 'After'),
  ]);
  await settled();
  const text = await page.evaluate(() => document.body.textContent);
  for (const part of ['Before', 'fine', 'Broken', '<img src=x', 'After']) expect(text).toContain(part);
  // The HTML has to appear as text, so it must not create an element.
  expect(await page.$('img')).toBeNull();
});

test('what stands in a long answer stays there when the browser sets its parts aside', async () => {
  // Titles stand at 15 and 31, which leaves 38 paragraphs.
  const paragraphs = Array.from({ length: 40 }, (_, index) => (index % 16 === 15 ? '## Title' : `Line ${index}`));
  await open([message('growing', 'assistant', '', { isStreaming: true })], { isStreaming: true });
  await page.evaluate(text => window.conversation.update('growing', text), paragraphs.join('\n\n'));
  const distance = () =>
    page.evaluate(() => {
      const lines = [...document.querySelectorAll('.markdown-content p')];
      return lines.at(-1)!.getBoundingClientRect().top - lines[0]!.getBoundingClientRect().top;
    });
  // Waits until the text is drawn, so that the first distance is measured on real heights.
  await page.waitForFunction(() => document.querySelectorAll('.markdown-content p').length > 30);
  const before = await distance();
  // From here the browser may skip parts out of view and use a remembered or estimated height for
  // them. A wrong one would change the distance.
  await page.waitForFunction(
    () => getComputedStyle(document.querySelector('.markdown-content > div')!).contentVisibility === 'auto',
  );
  expect(await distance()).toBe(before);
});

test('code is searched in full screen, and Escape leads back', async () => {
  await open([message('a', 'assistant', '```js\nlet copied = 0;\ncopied += 1;\nprint(copied);\n```')]);
  await page.click('[aria-label="View full screen"]');
  await page.waitForSelector('.cm-content:focus');
  // As the shell does, which keeps the browser's own search away.
  await page.evaluate(() => addEventListener('keydown', event => event.ctrlKey && event.preventDefault(), true));
  await page.keyboard.down('Control');
  await page.keyboard.press('f');
  await page.keyboard.up('Control');
  await page.keyboard.type('copied');
  const count = () => page.$eval('.cm-search-count', element => element.textContent);
  // The word occurs three times. Before a match is chosen, the total stands alone.
  expect(await count()).toBe('3');
  await page.keyboard.press('Enter');
  expect(await count()).toBe('1 / 3');
  await page.keyboard.down('Shift');
  await page.keyboard.press('Enter');
  await page.keyboard.up('Shift');
  // Going back from the first match wraps round to the last.
  expect(await count()).toBe('3 / 3');
  // One press must close the full view, even with the search open.
  await page.keyboard.press('Escape');
  expect(await page.$('.cm-content')).toBeNull();
});
