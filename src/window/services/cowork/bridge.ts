import type { IpcFailure } from '@shared/bridge/result';
import type { DesktopBridge } from '@shared/bridge/table';

/** A page in a browser has only some of the requests: one that is missing answers nothing. */
type Offered<Members> = { readonly [Name in keyof Members]?: Members[Name] };

export const coworkBridge = () => window.desktopBridge.cowork as Offered<DesktopBridge['cowork']>;
export const engineBridge = () => window.desktopBridge.openclaw.engine as Offered<DesktopBridge['openclaw']['engine']>;

/** For requests whose failure is an answer like any other, also when the link to the main process is lost. */
export async function answerOf<Answer>(request: Promise<Answer> | undefined): Promise<Answer | IpcFailure | undefined> {
  try {
    return await request;
  } catch (error) {
    return { success: false, error: error instanceof Error ? error.message : String(error) };
  }
}
