/*
 * Exercises the way of a browser's call through the registry: the method name finds a member, the
 * member's channel finds the captured handler, and the member may reshape arguments and answer. A
 * small table of methods replaces the real one, so the tests depend on no actual domain.
 */
import { type AnyRequest, request } from '@shared/bridge/define';
import type { Page } from '@shell/types';
import { expect, test, vi } from 'vitest';
import { WebConsoleRpcRegistry } from './registry';

const event = { sender: {} as Page };
/**
 * One member reshapes the answer, one reshapes the arguments, and one is answered with null
 * without needing a handler.
 */
const methods = new Map<string, AnyRequest>([
  ['agents.list', request('agents:list', { web: true, receive: (answer: { agents: number[] }) => answer.agents })],
  ['openclaw.engine.get', request('engine:get', { web: true, send: (id: string) => [{ id }] })],
  ['skin.getActive', request('skin:getActive', { web: 'null' })],
]);

test('a browser reaches the handler that the desktop reaches', async () => {
  const registry = new WebConsoleRpcRegistry(methods);
  await expect(registry.invoke('agents.list', [], event)).rejects.toThrow('WEB_RPC_HANDLER_NOT_READY:agents:list');

  registry.capture('agents:list', () => 'an older handler');
  registry.capture('agents:list', () => ({ success: true, agents: [1] }));
  const get = vi.fn(async () => 'engine');
  registry.capture('engine:get', get);
  // Captured but absent from the table, so its channel has a handler and browsers still can't call
  // it.
  registry.capture('agents:delete', () => 'must not be reached');

  expect(await registry.invoke('agents.list', [], event)).toEqual([1]);
  expect(await registry.invoke('openclaw.engine.get', ['a'], event)).toBe('engine');
  expect(get).toHaveBeenCalledWith(event, { id: 'a' });
  expect(await registry.invoke('skin.getActive', [], event)).toBeNull();
  await expect(registry.invoke('agents.delete', ['a'], event)).rejects.toThrow(
    'WEB_RPC_METHOD_NOT_FOUND:agents.delete',
  );
});

// The failure record has no `agents`, so `receive` returns undefined and `invoke` falls back to
// the whole record. The browser thus still sees the error.
test('an answer that the member cannot reshape comes as it is', async () => {
  const registry = new WebConsoleRpcRegistry(methods);
  registry.capture('agents:list', () => ({ success: false, error: 'no' }));
  expect(await registry.invoke('agents.list', [], event)).toEqual({ success: false, error: 'no' });
});
