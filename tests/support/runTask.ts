import { ENGINE_NOT_READY_CODE } from '@shared/openclawEngine/records';
import type { Page } from 'puppeteer-core';
import { until } from './until';

type TaskRequest = Parameters<typeof window.desktopBridge.cowork.startSession>[0];

/**
 * Starts a task and returns what was said in it. Fails with the reason if it cannot start. While the engine comes up, it
 * tries again, as the answer asks for.
 */
export async function runTask(page: Page, request: TaskRequest): Promise<string[]> {
  const started = await until(async () => {
    const answer = await page.evaluate(request => window.desktopBridge.cowork.startSession(request), request);
    return (answer.success || answer.code !== ENGINE_NOT_READY_CODE) && answer;
  }, 'the engine');
  if (!started.success) throw new Error(started.error);
  const session = await until(async () => {
    const answer = await page.evaluate(id => window.desktopBridge.cowork.getSession(id), started.session.id);
    return answer.success && answer.session?.status !== 'running' && answer.session;
  }, 'the end of the task');
  return session.messages.map(({ content }) => content);
}
