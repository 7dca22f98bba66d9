// @vitest-environment happy-dom

import { type BrowserWebAccessConfig, defaultBrowserWebAccessConfig } from '@shared/browser/webAccess';
import { typeInto } from '@support/typeInto';
import { i18nService } from '@window/services/i18n';
import { act, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { BrowserWebAccessSettings } from './BrowserWebAccessSettings';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * Page writes its state here on each render, so the test can read what the component last handed
 * over. The start values differ from what an edit must set, the 'user' profile and a browser that
 * is off, so line by line the assertions show that the edit changed them.
 */
let shown: BrowserWebAccessConfig = { ...defaultBrowserWebAccessConfig, profileMode: 'user', browserEnabled: false };

function Page() {
  const [value, change] = useState(shown);
  shown = value;
  return <BrowserWebAccessSettings value={value} onChange={change} />;
}

test('a host is blocked once, in whatever form it is typed, and each change leaves the managed browser on', async () => {
  i18nService.setLanguage('en', { persist: false });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Page />));
  const button = (name: string) =>
    [...document.querySelectorAll('button')].find(
      element => element.textContent === name || element.getAttribute('aria-label') === name,
    )!;
  const block = async (text: string) => {
    // A refused entry leaves the dialog open, and its field is then used again. "Add" is pressed
    // only when no field is there.
    if (!document.querySelector('input')) await act(async () => button('Add').click());
    const field = document.querySelector('input')!;
    await typeInto(field, text);
    await act(async () => field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })));
  };

  await block('two words');
  expect(shown.blockedHostnames).toEqual([]);
  await block('http://Example.com:8080/path');
  expect(shown).toMatchObject({ browserEnabled: true, profileMode: 'managed' });
  // Capitals and the dot after the host fall away, so this equals the entry made from the text
  // before it and is not added again.
  await block('HTTP://EXAMPLE.COM.:8080');
  expect(shown.blockedHostnames).toEqual(['http://www.example.com:8080']);
  await act(async () => button('Delete').click());
  expect(shown.blockedHostnames).toEqual([]);
  await act(async () => root.unmount());
});
