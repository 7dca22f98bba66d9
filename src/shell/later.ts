import type { Shell } from './types';

/** What this shell does not do yet: callers may use it, nothing happens. */
export const later: Pick<Shell, 'tray' | 'notifications' | 'attention' | 'loginItem' | 'power' | 'microphone'> = {
  tray: { show() {}, remove() {} },
  notifications: { supported: false, close() {}, show() {} },
  attention: { badge() {}, overlay() {}, flash() {} },
  loginItem: { read: () => ({ openAtLogin: false }), write() {} },
  power: { preventSuspend() {}, preventing: false },
  microphone: { allow: async () => false },
};
