/** The answer of almost every request: handlers never fail across the bridge. */
export type IpcResult<Payload extends object = {}> = ({ success: true } & Payload) | IpcFailure;

export interface IpcFailure {
  success: false;
  error: string;
  code?: string;
}
