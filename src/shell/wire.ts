// What the page and the shell say to each other over the bridge's socket. JSON lists keep the messages short.

/** A call: its id, the channel, the arguments, and where the arguments hold `undefined`, which JSON cannot say. */
export type CallMessage = [id: number, channel: string, args: unknown[], holes?: Hole[]];

/** The answer to a call, its value or the reason why there is none; or an event of a channel. */
export type AnswerMessage = [id: number, value?: unknown] | [id: number, value: null, failure: string];
export type EventMessage = [channel: string, payload?: unknown];

/** The path of keys that leads to an `undefined`. */
export type Hole = (string | number)[];

/** Events that the page's script raises itself, or that only the shell's half of it hears. */
export const DISCONNECTED = 'bridge:disconnected';
export const RECONNECTED = 'bridge:reconnected';
export const DIALOG = '@dialog';

/** Calls that the shell answers itself; the "@" keeps them apart from the program's channels. */
export const ShellCall = {
  State: '@state',
  Screens: '@screens',
  OpenUrl: '@openUrl',
  FilePath: '@filePath',
  ListFolder: '@listFolder',
  CreateFolder: '@createFolder',
  DialogAnswer: '@dialogAnswer',
} as const;

/** Settings that the shell hands to the script of a page, in a closure that the page cannot see. */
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

/** Puts each `undefined` back where it was. Follows own members only, so no path leads to a prototype. */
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

/** What the page draws for the shell. All texts come along in the user's language. */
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
  /** The entry that the asked path named, when it was a file, or a new file's name. */
  named?: string;
}
