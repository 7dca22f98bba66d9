/*
 * Drives the composer in the running app with key presses, clicks, drops and pastes, while a
 * scripted model plays the answers. The tests check the field, the focus and the requests that
 * reach the model. They share one room and one page and run in order, so sessions and requests
 * pile up: a test counts requests from the number it found at its start. The second test goes on
 * in the session of the first; the others reload through openHome.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { ScriptedRequest } from '@support/scriptedModel';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

let room: TaskRoom;
let page: Page;

beforeAll(async () => {
  room = await TaskRoom.open();
  page = room.workbench.page;
  await page.evaluate(async () => {
    const { store } = window.desktopBridge;
    const config = (await store.get('app_config')) as { providers: { custom_0: { models: object[] } } };
    const { models } = config.providers.custom_0;
    // The tests that paste and drop pictures use this first model, so it has to accept images.
    Object.assign(models[0]!, { supportsImage: true });
    // These fillers put the model named Other far down the list, which gives the later check that
    // the selected row is scrolled into view something to prove.
    for (let number = 1; number <= 9; number += 1) models.push({ id: `m${number}`, name: `No. ${number}` });
    models.push({ id: 'other', name: 'Other', supportsThinking: true });
    await store.set('app_config', config);
    await store.set('privacy_agreed', true);
  });
});
afterAll(() => room.close());

const field = () => page.$eval('textarea', area => area.value);
const hasFocus = () => page.$eval('textarea', area => area === document.activeElement);
const press = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
/**
 * Clicks the first item of the role whose text contains the name, so a name that is also part of
 * an earlier item's text would pick that one.
 */
async function choose(role: string, name: string): Promise<void> {
  const find = async () => {
    for (const item of await page.$$(`[role="${role}"]`)) {
      if (await item.evaluate((element, text) => element.textContent.includes(text), name)) return item;
    }
    // Without a match the search is repeated, because the list may not be drawn yet.
    return undefined;
  };
  await (await until(find, `the choice "${name}"`)).click();
  // A list that is closed while it still opens stays for the time of that, and takes the focus as it goes.
  await until(async () => !(await page.$(`[role="${role}"]`)), 'the end of the list');
}
/**
 * The prefix "Waiting: " has 9 characters; what remains is the text of the message.
 */
const waiting = () => page.$$eval('[aria-label^="Waiting: "]', rows => rows.map(row => row.ariaLabel!.slice(9)));
/**
 * Called without texts, it waits for the queue to be empty, since both sides then join to an empty
 * string.
 */
const waits = (...texts: string[]) =>
  until(async () => (await waiting()).join() === texts.join(), `"${texts}" to wait`);
/**
 * The message is returned as JSON, so a line break in it appears as a backslash and an n, and
 * expectations have to be written that way.
 */
const lastWords = ({ body }: ScriptedRequest) => JSON.stringify(body.messages.at(-1));

/** A turn that runs until the test lets it end. */
function heldTurn(text: string) {
  // The executor of a Promise runs at once, so this placeholder is already replaced by the real
  // resolver when the function returns it.
  let release = () => {};
  const released = new Promise<void>(resolve => {
    release = resolve;
  });
  room.model.play(async () => {
    await released;
    return text;
  });
  return release;
}

async function openHome(): Promise<void> {
  await page.reload();
  // The element is looked up first because hasFocus throws while there is no textarea. Keys go to
  // whatever has the focus, so typing before this point could be lost.
  await until(() => page.$('textarea').then(async area => area && (await hasFocus())), 'the composer in focus');
  await page.locator('textarea').fill(''); // what an earlier test typed and did not send
}

async function currentSession() {
  // The first session listed is taken as the one the test is working in, so this has to be asked
  // before another task begins.
  const answer = await page.evaluate(() => window.desktopBridge.cowork.listSessions({ limit: 1 }));
  if (!answer.success) throw new Error(answer.error);
  return answer.sessions[0]!.id;
}

/** Files of the disk, as the system's file manager hands them over. */
async function drop(...files: string[]): Promise<void> {
  // Page scripts can't make a drop that carries paths of the disk, so the events are sent through
  // the DevTools protocol, at a point just inside the field.
  const box = (await (await page.$('textarea'))!.boundingBox())!;
  const client = await page.createCDPSession();
  const place = { x: box.x + 20, y: box.y + 10, data: { items: [], files, dragOperationsMask: 1 } };
  // The order matters: a drop is accepted where the drag has entered and moved over the target
  // before.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await client.send('Input.dispatchDragEvent', { type, ...place });
  }
  await client.detach();
}

const paste = (texts: Record<string, string>, files: string[]) =>
  page.$eval(
    'textarea',
    (area, data, names, picture) => {
      const clipboardData = new DataTransfer();
      for (const [type, text] of Object.entries(data)) clipboardData.setData(type, text);
      // atob gives one character per byte, so the character codes are the bytes of the picture.
      const bytes = Uint8Array.from(atob(picture), letter => letter.charCodeAt(0));
      for (const name of names) clipboardData.items.add(new File([bytes], name, { type: 'image/png' }));
      // dispatchEvent returns false if a handler prevented the default. The result therefore tells
      // whether the composer took the paste (false) or left it to the browser (true).
      return area.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    },
    texts,
    files,
    DOT,
  );

test('a first task is typed and sent, and the cursor is ready for the next message', async () => {
  await openHome();
  // The answer is held back so that the empty field and its focus are seen while the turn still
  // runs.
  const release = heldTurn('Hello.');
  await page.keyboard.type('First line');
  await page.keyboard.down('Shift');
  await page.keyboard.press('Enter');
  await page.keyboard.up('Shift');
  await page.keyboard.type('second line');
  expect(await field()).toBe('First line\nsecond line');
  await page.keyboard.press('Enter');
  expect(lastWords(await room.model.requested(1))).toContain('First line\\nsecond line');
  await until(async () => (await field()) === '' && (await hasFocus()), 'an empty composer in focus');
  release();
  expect((await room.ended(await currentSession())).status).toBe('completed');
});

test('two follow-ups go out one by one, and what is added to the run reaches its next request', async () => {
  // The page isn't reloaded here, because the session of the previous test has to be the open one.
  const session = await currentSession();
  const before = room.model.requests.length;
  let release = () => {};
  const released = new Promise<void>(resolve => {
    release = resolve;
  });
  // The answers are used in order. The first is held and then calls a tool, which forces a second
  // request within the same run, the one that can carry added text. "Third." ends that run, and
  // the two follow-ups get "Fourth." and "Fifth.".
  room.model.play(
    async () => {
      await released;
      return { tool: 'exec', input: { command: 'echo on the way' } };
    },
    'Third.',
    'Fourth.',
    'Fifth.',
  );
  await page.keyboard.type('begin');
  await page.keyboard.press('Enter');
  await room.model.requested(before + 1);
  await until(async () => (await field()) === '', 'an empty composer');

  // The run is still held, so Enter puts these texts in the queue instead of sending them.
  for (const text of ['follow-up one', 'follow-up two']) {
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  }
  await waits('follow-up one', 'follow-up two');
  await page.keyboard.type('use tabs');
  await press('Add to this run');
  // The button doesn't send by itself: the text and the focus stay, and the Enter that follows
  // adds the text to the run.
  expect([await field(), await hasFocus()]).toEqual(['use tabs', true]);
  await page.keyboard.press('Enter');
  await until(async () => (await field()) === '', 'the text to leave');
  // This text has to survive the three requests that follow; the last line of the test looks for
  // it.
  await page.keyboard.type('not sent');
  release();

  const words = await Promise.all(
    [2, 3, 4].map(async number => lastWords(await room.model.requested(before + number))),
  );
  // The added text needn't be the last message of the second request, which also carries the tool
  // result, so all its messages are searched. The follow-ups each begin a turn and are found in
  // the last message.
  expect(JSON.stringify(room.model.requests[before + 1]!.body.messages)).toContain('use tabs');
  expect(words[1]).toContain('follow-up one');
  expect(words[2]).toContain('follow-up two');
  await waits();
  await room.ended(session);
  expect(await field()).toBe('not sent');
});

test('a running turn is stopped by its button; what waited for it is taken back into the draft', async () => {
  await openHome();
  const before = room.model.requests.length;
  // The function that would release the turn is ignored, as the Stop button ends it.
  heldTurn('never seen');
  await page.keyboard.type('wait for me');
  await page.keyboard.press('Enter');
  await room.model.requested(before + 1);
  // The id is returned only once the session is running; until then the false result keeps the
  // wait going.
  const session = await until(async () => {
    const id = await currentSession();
    return (await room.session(id)).status === 'running' && id;
  }, 'the running task');
  await until(async () => (await field()) === '', 'an empty composer');
  await page.keyboard.type('later');
  await page.keyboard.press('Enter');
  await waits('later');
  await press('Stop');
  // A stopped turn leaves the session idle, whereas one that ran to its end is completed.
  expect((await room.ended(session)).status).toBe('idle');
  await until(hasFocus, 'the focus that the button had');
  // Edit moves the waiting message: the queue becomes empty and the text is back in the field.
  await press('Edit');
  await waits();
  expect([await field(), await hasFocus()]).toEqual(['later', true]);
});

test('what goes while it has the focus leaves it to the field', async () => {
  await openHome();
  room.model.play('Short.');
  await page.keyboard.type('delete me');
  await press('Send');
  await page.locator('::-p-text(Short.)').wait();
  await until(hasFocus, 'the focus that the button had');

  // This menu belongs to the row of the task, which the deletion removes, so the focus can't go
  // back to where the menu was opened.
  await press('More for delete me');
  await choose('menuitem', 'Delete');
  // The name is the same as that of the menu item, but press looks for a button, which here
  // confirms the deletion.
  await press('Delete');
  await until(async () => !(await page.$('nav [title="delete me"]')), 'the end of the task');
  await until(hasFocus, 'the focus that its menu had');
});

test('files come by drop and by paste, once each, and go with the message', async () => {
  await openHome();
  const file = (name: string) => path.join(room.folder, name);
  fs.writeFileSync(file('dot.png'), Buffer.from(DOT, 'base64'));
  fs.writeFileSync(file('notes.txt'), 'notes');
  fs.mkdirSync(file('parts'));
  await drop(file('dot.png'), file('notes.txt'), file('parts'));
  // The second drop has to find the first one complete, or the repeated file would have nothing to
  // be compared with.
  await until(() => page.$(`[title="${file('parts')}"]`), 'the dropped folder');
  await drop(file('notes.txt'));

  // Plain text on the clipboard wins: the paste is left to the browser and the picture is ignored.
  // With HTML alone, as in the next line, the picture is taken.
  expect(await paste({ 'text/plain': 'words' }, ['unwanted.png'])).toBe(true);
  expect(await paste({ 'text/html': '<img>' }, ['clip.png'])).toBe(false);
  await until(() => page.$('[title$=".png"] img[alt^="clip-"]'), 'the pasted picture');
  // Four are left: dot.png, notes.txt, the folder and the pasted picture. The second drop of
  // notes.txt added nothing.
  expect(await page.$$eval('[aria-label="Remove"]', buttons => buttons.length)).toBe(4);

  const before = room.model.requests.length;
  room.model.play('I see.');
  await page.keyboard.type('look');
  await page.keyboard.press('Enter');
  const sent = JSON.stringify((await room.model.requested(before + 1)).body.messages);
  expect(sent).toContain(`Input file: ${file('notes.txt')}\\nInput folder: ${file('parts')}`);
  // Three parts mean that the picture data occurs twice, once for the dropped file and once for
  // the pasted one, which have the same bytes.
  expect(sent.split(DOT)).toHaveLength(3);
  expect(sent).not.toContain('unwanted');
  await until(async () => !(await page.$('[aria-label="Remove"]')), 'an empty draft');
});

test('of a large picture the conversation keeps a small copy, with white where nothing was', async () => {
  await openHome();
  const before = room.model.requests.length;
  await page.$eval('textarea', async area => {
    const canvas = new OffscreenCanvas(1600, 800);
    const context = canvas.getContext('2d')!;
    const noise = context.createImageData(800, 800);
    // Every fourth byte is the opacity, set to full; the others are random, which keeps the
    // picture from compressing well.
    for (let i = 0; i < noise.data.length; i += 1) noise.data[i] = i % 4 === 3 ? 255 : Math.random() * 256;
    // The noise fills the right half only. The left half stays transparent, and the corner read
    // later lies in it.
    context.putImageData(noise, 800, 0);
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([await canvas.convertToBlob()], 'large.png', { type: 'image/png' }));
    area.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  room.model.play('Noise.');
  await page.keyboard.type('what is it');
  await page.keyboard.press('Enter');
  await room.model.requested(before + 1);
  const { messages } = await room.ended(await currentSession());
  const [copy] = messages[0]!.metadata!.imageAttachmentPreviews!;
  const picture = await page.evaluate(async ({ mimeType, base64Data }) => {
    const image = new Image();
    image.src = `data:${mimeType};base64,${base64Data}`;
    await image.decode();
    // A canvas this small is enough, because the picture is drawn unscaled from its corner and
    // just the first pixel is read.
    const context = new OffscreenCanvas(9, 9).getContext('2d')!;
    context.drawImage(image, 0, 0);
    return { size: [image.width, image.height], corner: [...context.getImageData(0, 0, 1, 1).data] };
  }, copy!);
  // 1600 by 800 shrinks by 0.64 to 1024 by 512, with the proportions kept. The transparent corner
  // has become opaque white.
  expect(picture).toEqual({ size: [1024, 512], corner: [255, 255, 255, 255] });
});

test('a mention is one thing to Backspace, and can be undone', async () => {
  await openHome();
  await page.keyboard.type('like @图片1 ');
  // A single press removes the mention together with the space after it.
  await page.keyboard.press('Backspace');
  expect(await field()).toBe('like ');
  await page.keyboard.down('Control');
  await page.keyboard.press('z');
  await page.keyboard.up('Control');
  expect(await field()).toBe('like @图片1 ');
});

test('an input method keeps its Enter; after it lost the focus, Enter sends', async () => {
  await openHome();
  const client = await page.createCDPSession();
  // Leaves a composition open, as when a person is still picking characters.
  await client.send('Input.imeSetComposition', { text: '你好', selectionStart: 2, selectionEnd: 2 });
  // Key code 229 is what a browser reports for a key that the input method handles, so this Enter
  // must not send; the text is still in the field afterwards.
  await client.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Enter',
    code: 'Enter',
    windowsVirtualKeyCode: 229,
  });
  expect(await field()).toBe('你好');
  const before = room.model.requests.length;
  room.model.play('你好！');
  // Losing the focus ends the composition without a further key, and the next Enter has to count
  // as an ordinary one.
  await page.$eval('textarea', area => {
    area.blur();
    area.focus();
  });
  await page.keyboard.press('Enter');
  expect(lastWords(await room.model.requested(before + 1))).toContain('你好');
  await client.detach();
});

test('model, thinking level, folder and plan mode chosen at home hold for the task, and after a reload', async () => {
  const folder = path.join(room.folder, 'chosen');
  fs.mkdirSync(folder);
  // Listed as recent, the folder can be picked in the panel without a system dialog. It is stored
  // before openHome reloads the page.
  await page.evaluate(
    recent => localStorage.setItem('crubel-home-folders', JSON.stringify({ byAgent: {}, recent: [recent] })),
    folder,
  );
  await openHome();
  await press('Choose a model: Model');
  await choose('option', 'Other');
  await until(() => page.$('::-p-aria([name="Choose a model: Other"])'), 'the chosen model');
  await press('Thinking level: Medium');
  await choose('menuitemradio', 'High');
  await page.locator('[aria-label^="Working folder: "]').click();
  await page.locator(`[title="${folder}"]`).click();
  await until(() => page.$('textarea:focus'), 'the cursor in the field');
  await press('Add');
  await choose('menuitemcheckbox', 'Plan mode');

  const before = room.model.requests.length;
  // A shorter plan would be asked for again.
  const steps = '- Look at the next file, and leave it as it is\n'.repeat(8);
  room.model.play(`<proposed_plan>\n## Summary\n${steps}</proposed_plan>`);
  await page.locator('textarea').click();
  await page.keyboard.type('plan it');
  await page.keyboard.press('Enter');
  const { body, model } = await room.model.requested(before + 1);
  // The choices are checked in the request itself, not just on the controls.
  expect([model, body.reasoning_effort]).toEqual(['other', 'high']);
  expect(JSON.stringify(body.messages)).toContain('# Plan Mode');
  const session = await room.ended(await currentSession());
  expect(session.cwd).toBe(folder);

  const chosen = ['Choose a model: Other', 'Thinking level: High', 'Leave plan mode'];
  for (const name of chosen) await until(() => page.$(`::-p-aria([name="${name}"])`), name);
  await openHome();
  // The reload has led back home, so the task is opened again from its title to show that its
  // choices were kept.
  await page.locator(`::-p-text(${session.title})`).click();
  await until(() => page.$('::-p-aria([name="Thinking level: High"])'), 'the level of the task');
  await press('Choose a model: Other');
  // The row has to lie wholly within the box of its list, so a row that is partly cut off doesn't
  // count as visible.
  const isInView = (row: Element) => {
    const [{ top, bottom }, list] = [row.getBoundingClientRect(), row.parentElement!.getBoundingClientRect()];
    return top >= list.top && bottom <= list.bottom;
  };
  expect(await page.$eval('[role="option"][aria-selected="true"]', isInView)).toBe(true);
  await choose('option', 'Model');
  // The change has to be stored in the session before the next message goes out, or that request
  // could still name the earlier model.
  await until(async () => (await room.session(session.id)).modelOverride.endsWith('/model'), 'the other model');
  room.model.play('Here.');
  await page.locator('textarea').click();
  await page.keyboard.type('and now');
  await page.keyboard.press('Enter');
  expect((await room.model.requested(before + 2)).model).toBe('model');
});
