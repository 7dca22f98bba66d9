import type { IpcFailure } from '@shared/bridge/result';
import type { DesktopBridge } from '@shared/bridge/table';
import { errorText } from '@shared/errorText';

/** The web console lacks some requests, so every method is optional. */
type Offered<Members> = { readonly [Name in keyof Members]?: Members[Name] };

export const coworkBridge = () => window.desktopBridge.cowork as Offered<DesktopBridge['cowork']>;
export const engineBridge = () => window.desktopBridge.openclaw.engine as Offered<DesktopBridge['openclaw']['engine']>;

/** Turns a rejected request, such as one during a lost connection, into an ordinary failure answer. */
export async function answerOf<Answer>(request: Promise<Answer> | undefined): Promise<Answer | IpcFailure | undefined> {
  try {
    return await request;
  } catch (error) {
    return { success: false, error: errorText(error) };
  }
}
