import type { Stats } from 'node:fs';

const stampOf = ({ mtimeMs, size, ino }: Stats) => `${mtimeMs} ${size} ${ino}`;

/**
 * Remembers which version of a file each session has read. Only a session that knows the current version may overwrite
 * the whole file.
 */
export class SeenFiles {
  private readonly sessions = new Map<string, Map<string, string>>();

  see(sessionKey: string, file: string, stats: Stats): void {
    const seen = this.sessions.get(sessionKey) ?? new Map<string, string>();
    this.sessions.set(sessionKey, seen.set(file, stampOf(stats)));
  }

  state(sessionKey: string, file: string, stats: Stats): 'unread' | 'changed' | 'current' {
    const stamp = this.sessions.get(sessionKey)?.get(file);
    if (!stamp) return 'unread';
    return stamp === stampOf(stats) ? 'current' : 'changed';
  }

  forget(sessionKey: string): void {
    this.sessions.delete(sessionKey);
  }
}
