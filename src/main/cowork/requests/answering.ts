import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';

export type Answering = ReturnType<typeof answering>;

/** Registers handlers whose answer is the result of the work, or a record that says why it failed. */
export function answering({ registerHandler }: Pick<MainBridge, 'registerHandler'>) {
  return (channel: string, otherwise: string, answer: (...args: any[]) => object | Promise<object>) =>
    registerHandler(channel, async (_event, ...args) => {
      try {
        return { success: true, ...(await answer(...args)) };
      } catch (error) {
        return failure(error, otherwise);
      }
    });
}
