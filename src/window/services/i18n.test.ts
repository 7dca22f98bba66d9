// @vitest-environment happy-dom
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { beforeEach, expect, test, vi } from 'vitest';

beforeEach(() => {
  // The language service is created when its module loads and reads the stored hint then, so each
  // test needs fresh modules as well as empty storage.
  vi.resetModules();
  localStorage.clear();
});

/**
 * Without a locale no handler is installed for that question.
 */
async function start(config: object | undefined, locale?: string) {
  const handlers: Handlers = locale ? { 'app:getSystemLocale': () => locale } : {};
  const bridge = installTestBridge(handlers, config ? { app_config: config } : {});
  // Imported only now, because loading these modules earlier would create the service before the
  // test's bridge is in place.
  const { configService } = await import('./config');
  const i18n = await import('./i18n');
  // The settings have to be loaded first, since the language is decided from them.
  await configService.init();
  await i18n.i18nService.initialize();
  return { ...i18n, bridge };
}

test.each([
  ['a first start on a Chinese system', undefined, 'zh-CN', 'zh'],
  ['a first start on a system in traditional Chinese', undefined, 'zh-TW', 'en'],
  ['a first start without an answer', undefined, undefined, 'en'],
  ['a choice from before it was marked as one', { language: 'en' }, 'zh-CN', 'en'],
  ['an unknown language', { language: 'fr', language_initialized: true }, 'zh-CN', 'en'],
  ['a stored choice', { language: 'zh', language_initialized: true }, 'en-US', 'zh'],
])('%s', async (_, config, locale, expected) => {
  const { i18nService, bridge } = await start(config, locale);
  expect(i18nService.getLanguage()).toBe(expected);
  expect(localStorage.getItem('crubel-language')).toBe(expected);
  // The settings are saved without being awaited, so they may arrive after `initialize` is done;
  // the hint in local storage is already written by then.
  await vi.waitFor(() =>
    expect(bridge.stored.app_config).toMatchObject({ language: expected, language_initialized: true }),
  );
});

test('a change of language is heard once by each subscriber and stored unless told otherwise', async () => {
  const { i18nService, t, bridge } = await start({ language: 'zh', language_initialized: true });
  const heard = vi.fn();
  const stop = i18nService.subscribe(heard);
  // Subscribers form a set, so the same function is held once, and the single `stop` below removes
  // it.
  i18nService.subscribe(heard);
  i18nService.setLanguage('en', { persist: false });
  expect([heard.mock.calls.length, t('cancel'), localStorage.getItem('crubel-language')]).toEqual([1, 'Cancel', 'zh']);
  // The language is already 'en', so nobody is called, yet the choice is still stored.
  i18nService.setLanguage('en');
  await vi.waitFor(() => expect(bridge.stored.app_config).toMatchObject({ language: 'en' }));
  stop();
  i18nService.setLanguage('zh');
  expect(heard).toHaveBeenCalledTimes(1);
});

test('a text of one language stands in for the other, and a key for both', async () => {
  // `doMock` affects only later imports, which works because `start` imports the texts' user
  // afterwards.
  vi.doMock('@window/texts', () => ({ texts: { only: ['仅中文', ''], filled: ['', '{a} and {a}'] } }));
  const { t } = await start({ language: 'en', language_initialized: true });
  const ask = t as (key: string, params?: object) => string;
  // The value '$&' must arrive literally and not as a replacement pattern, and only the first {a}
  // of a text is filled.
  expect([ask('only'), ask('filled', { a: '$&' }), ask('neither')]).toEqual(['仅中文', '$& and {a}', 'neither']);
  vi.doUnmock('@window/texts');
});
