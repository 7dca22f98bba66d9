import type { Shell } from './types';

/** Not implemented yet: these can be called, but do nothing. */
export const later: Pick<Shell, 'attention' | 'loginItem' | 'microphone'> = {
  attention: { badge() {}, overlay() {}, flash() {} },
  loginItem: { read: () => ({ openAtLogin: false }), write() {} },
  microphone: { allow: async () => false },
};
