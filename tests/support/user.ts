import { setTimeout } from 'node:timers/promises';
import type { KeyInput, Page } from 'puppeteer-core';
import { hasFocus, tabTo } from './keyboard';
import { until } from './until';

/** What a user does in the window, and sees. Each start of the program has a new page, so it is asked for each time. */
export function userOf(page: () => Page) {
  const find = (name: string, role = 'button') => page().locator(`::-p-aria([name="${name}"][role="${role}"])`);
  const isThere = (look: () => boolean, what: string) => until(() => page().evaluate(look), what);

  const key = (name: KeyInput) => page().keyboard.press(name);
  const isFocused = (name: string) => hasFocus(page(), name);

  /** In place of what the field holds. */
  async function write(text: string): Promise<void> {
    const { keyboard } = page();
    await keyboard.down('Control');
    await keyboard.press('a');
    await keyboard.up('Control');
    await keyboard.type(text);
  }

  return {
    find,
    see: (text: string, place = 'body') =>
      page()
        .locator(`${place} ::-p-text(${JSON.stringify(text)})`)
        .wait(),
    press: (name: string, role?: string) => find(name, role).click(),
    /** Answers the agent's request. Clicks that come with its dialog are dropped, so a user reads it first. */
    async answer(name: string): Promise<void> {
      await find(name).wait();
      await setTimeout(450);
      await find(name).click();
    },

    fill: (name: string, text: string) => find(name, 'textbox').fill(text),

    openTask: (title: string) =>
      page()
        .locator(`nav ::-p-text(${JSON.stringify(title)})`)
        .click(),

    /** Writes to the agent. */
    async send(text: string): Promise<void> {
      await page().locator('textarea').fill(text);
      await key('Enter');
    },

    async saveSettings(): Promise<void> {
      await page().locator('[role="dialog"] footer ::-p-text(Save)').click();
      await isThere(() => !document.querySelector('[role="dialog"]'), 'the end of the settings');
    },

    // From here on without the mouse.

    key,
    isFocused,

    async go(name: string, pressed: KeyInput = 'Enter'): Promise<void> {
      await tabTo(page(), name);
      await key(pressed);
    },

    /** Presses the button to which the window has moved the focus by itself. */
    async pressFocused(name: string): Promise<void> {
      await isFocused(name);
      await key('Enter');
    },

    write,

    async writeInto(name: string, text: string): Promise<void> {
      await tabTo(page(), name);
      await write(text);
    },

    isComposing: () =>
      isThere(
        () => document.activeElement?.tagName === 'TEXTAREA' && !document.querySelector('[role="dialog"]'),
        'the composer',
      ),
  };
}
