import { FRAME_PRESSED, type PageSettings, ShellCall } from '../wire';
import { keepBrowserCommandsOut } from './commands';
import { drawDialogs } from './dialogs';
import { keepFocus } from './focus';
import { Link } from './link';
import { askBeforeRecording } from './microphone';
import { showNotifications } from './notifications';
import { keepPagesOut } from './openings';
import { reportScreens } from './screens';
import { reportWindowState } from './state';

/** The connection that the script of the bridge object is given. */
export interface ShellLink {
  invoke(channel: string, ...args: unknown[]): Promise<any>;
  /** Returns a function that removes this listener. */
  on(channel: string, callback: (payload: any) => void): () => void;
  /** Returns the path of a file that the user picked or dropped, or an empty text if it is not on the disk. */
  pathForFile(file: File): Promise<string>;
  platform: string;
  arch: string;
  /** Whether the page has to draw its own title bar. */
  frameless: boolean;
}

/** The shell wraps the built script in a function with this parameter. */
declare const shellPage: PageSettings;

export function connect(): ShellLink {
  const link = new Link(shellPage);
  drawDialogs(link);
  keepBrowserCommandsOut();
  keepFocus(pressed => link.on(FRAME_PRESSED, pressed));
  keepPagesOut(url => link.invoke(ShellCall.OpenUrl, url));
  askBeforeRecording(mediaTypes => link.invoke(ShellCall.Microphone, mediaTypes));
  showNotifications(link);
  reportWindowState(() => link.invoke(ShellCall.State, document.hasFocus()));
  reportScreens(state => link.invoke(ShellCall.Screens, state)).catch(error => console.warn(error));

  return {
    invoke: (channel, ...args) => link.invoke(channel, ...args),
    on: (channel, callback) => link.on(channel, callback),
    pathForFile: file => pathForFile(link, file),
    platform: shellPage.platform,
    arch: shellPage.arch,
    frameless: shellPage.frameless,
  };
}

/** Only the browser knows the path of a `File`. The shell asks it for the object that is stored under this name. */
async function pathForFile(link: Link, file: File): Promise<string> {
  const name = `file-${crypto.randomUUID()}`;
  Object.defineProperty(window, name, { value: file, configurable: true });
  try {
    return await link.invoke(ShellCall.FilePath, name);
  } finally {
    delete (window as unknown as Record<string, unknown>)[name];
  }
}
