import type { DesktopBridge } from '@shared/bridge/table';

/** A page in a browser has only some of the requests: one that is missing answers nothing. */
type Offered<Members> = { readonly [Name in keyof Members]?: Members[Name] };

export const coworkBridge = () => window.desktopBridge.cowork as Offered<DesktopBridge['cowork']>;
export const engineBridge = () => window.desktopBridge.openclaw.engine as Offered<DesktopBridge['openclaw']['engine']>;
