import type { Shell } from './types';

/** Not implemented yet: these can be called, but do nothing. */
export const later: Pick<Shell, 'attention' | 'microphone'> = {
  attention: { badge() {}, overlay() {}, flash() {} },
  microphone: { allow: async () => false },
};
