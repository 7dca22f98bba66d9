import type { Shell } from './types';

/** Not implemented yet: these can be called, but do nothing. */
export const later: Pick<Shell, 'tray' | 'notifications' | 'attention' | 'loginItem' | 'power' | 'microphone'> = {
  tray: { show() {}, remove() {} },
  notifications: { supported: false, close() {}, show() {} },
  attention: { badge() {}, overlay() {}, flash() {} },
  loginItem: { read: () => ({ openAtLogin: false }), write() {} },
  power: { preventSuspend() {}, preventing: false },
  microphone: { allow: async () => false },
};
