/*
 * Calls the web console's RPC entry directly and checks both directions of its handling of
 * secrets. Values that the handlers return must reach the caller with marks in place of secrets,
 * and a mark that comes back must not replace the stored value. No server runs here, because only
 * opening the console loads it.
 */
import type { Main } from '@main/app/types';
import { store as storeMembers } from '@shared/app/bridge';
import { cowork } from '@shared/cowork/bridge';
import { createTestMain } from '@support/main';
import { expect, onTestFinished, test } from 'vitest';
import { startWebConsole } from './start';

test('a browser learns that there are secrets, but none of them, and can’t write its marks over them', async () => {
  const { main, page, stop } = await createTestMain();
  onTestFinished(stop);
  // With no main window set, invokeRpc takes the first window that is not destroyed and passes its
  // page as the sender. Without one it throws before it reaches a handler.
  const shell = { ...main.shell, windows: { all: () => [{ destroyed: false, page }] } } as unknown as Main['shell'];
  const { invokeRpc } = startWebConsole(
    { ...main, shell },
    {
      getHomeFolders: () => [],
      getTaskFolders: () => [],
      getAccountServiceUrl: () => undefined,
    },
  );

  const provider = { apiKey: 'sk-1', oauthAccessToken: 'sk-2', oauthRefreshToken: '' };
  main.store.set('app_config', { language: 'zh', api: { key: 'sk-3' }, providers: { a: provider } });
  main.store.set('other', 'sk-4');
  main.bridge.answer(storeMembers.get, key => main.store.get(key));
  let config: object = { memoryEnabled: true, embeddingRemoteApiKey: 'sk-5' };
  main.bridge.answer(cowork.getConfig, () => ({ success: true, config }) as never);
  main.bridge.handle(cowork.setConfig, '', change => {
    config = { ...config, ...change };
  });

  // An empty secret stays empty, so the browser can tell a missing token from a hidden one.
  const marked = { apiKey: '********', oauthAccessToken: '********', oauthRefreshToken: '' };
  expect(await invokeRpc('store.get', ['app_config'])).toEqual({
    language: 'zh',
    api: { key: '********' },
    providers: { a: marked },
  });
  await expect(invokeRpc('store.get', ['other'])).rejects.toThrow('WEB_RPC_METHOD_NOT_FOUND:store.get');
  // As a property key, an array with one string turns into that string, so this form must be
  // refused too.
  await expect(invokeRpc('store.get', [['other']])).rejects.toThrow('WEB_RPC_METHOD_NOT_FOUND:store.get');
  await expect(invokeRpc('store.set', ['other', 1])).rejects.toThrow('WEB_RPC_METHOD_NOT_FOUND:store.set');

  const shown = await invokeRpc('cowork.getConfig', []);
  expect(shown).toEqual({ success: true, config: { memoryEnabled: true, embeddingRemoteApiKey: '********' } });
  // The returned mark is dropped while the other change passes, so 'sk-5' survives.
  await invokeRpc('cowork.setConfig', [{ memoryEnabled: false, embeddingRemoteApiKey: '********' }]);
  expect(config).toEqual({ memoryEnabled: false, embeddingRemoteApiKey: 'sk-5' });
  // A real new value does get through.
  await invokeRpc('cowork.setConfig', [{ embeddingRemoteApiKey: 'sk-6' }]);
  expect(config).toMatchObject({ embeddingRemoteApiKey: 'sk-6' });
});
