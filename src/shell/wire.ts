// Messages between page and shell over the bridge's socket. They are JSON arrays to be short.

/** A call. JSON has no `undefined`, so `holes` lists where the arguments contain it. */
export type CallMessage = [id: number, channel: string, args: unknown[], holes?: Hole[]];

/** The result of a call, the reason for its failure, or an event. */
export type AnswerMessage = [id: number, value?: unknown] | [id: number, value: null, failure: string];
export type EventMessage = [channel: string, payload?: unknown];

/** The keys that lead to an `undefined`. */
export type Hole = (string | number)[];

/** Events that don't come from the program, but from the scripts in the page. */
export const DISCONNECTED = 'bridge:disconnected';
export const RECONNECTED = 'bridge:reconnected';
export const DIALOG = '@dialog';
export const FRAME_PRESSED = '@framePressed';
export const NOTIFY = '@notify';
export const UNNOTIFY = '@unnotify';

/** Calls to the shell. The "@" distinguishes them from the program's channels. */
export const ShellCall = {
  State: '@state',
  Screens: '@screens',
  OpenUrl: '@openUrl',
  FilePath: '@filePath',
  ListFolder: '@listFolder',
  CreateFolder: '@createFolder',
  DialogAnswer: '@dialogAnswer',
  Microphone: '@microphone',
  NotificationClicked: '@notificationClicked',
} as const;

/** Settings for the script in the page. They are in a closure that the page can't read. */
export interface PageSettings {
  socket: string;
  token: string;
  platform: string;
  arch: string;
  frameless: boolean;
}

export function findHoles(value: unknown, path: Hole = [], holes: Hole[] = []): Hole[] {
  if (value === undefined) {
    holes.push(path);
  } else if (Array.isArray(value)) {
    for (let i = 0; i < value.length; i++) {
      if (value[i] === undefined || (typeof value[i] === 'object' && value[i] !== null)) {
        findHoles(value[i], [...path, i], holes);
      }
    }
  } else if (typeof value === 'object' && value !== null && !('toJSON' in value)) {
    for (const key of Object.keys(value)) {
      const member = (value as Record<string, unknown>)[key];
      if (member === undefined || (typeof member === 'object' && member !== null)) {
        findHoles(member, [...path, key], holes);
      }
    }
  }
  return holes;
}

/** Restores each `undefined`. Only follows own properties, so that a path can't reach a prototype. */
export function fillHoles(root: unknown, holes: Hole[]): void {
  for (const hole of holes) {
    let holder = root as Record<string | number, any> | undefined;
    for (const key of hole.slice(0, -1)) {
      holder = holder && Object.hasOwn(holder, key) ? holder[key] : undefined;
    }
    const last = hole.at(-1);
    if (typeof holder !== 'object' || holder === null || last === undefined || last === '__proto__') continue;
    holder[last] = undefined;
  }
}

/** A notification that the page shows for the shell. */
export interface NotificationRequest {
  id: string;
  title: string;
  body: string;
  persistent?: boolean;
}

/** A dialog that the page shows for the shell. The texts are already translated. */
export type DialogRequest = { id: number; title: string; texts: DialogTexts } & (
  | { kind: 'message'; type: string; message: string; buttons: string[] }
  | { kind: FileDialogKind; filters: { name: string; extensions: string[] }[]; start: string; places: Place[] }
);

export type FileDialogKind = 'file' | 'files' | 'directory' | 'save';

export type DialogTexts = Record<string, string>;

export interface Place {
  name: string;
  path: string;
}

export interface FolderEntry extends Place {
  isFolder: boolean;
  size: number;
  modified: number;
}

export interface FolderListing {
  path: string;
  parent?: string;
  entries: FolderEntry[];
  /** The file in the folder that was asked for, or the name for a new file. */
  named?: string;
}
