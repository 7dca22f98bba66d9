import type { ValueOf } from '@shared/valueOf';

/** Models of the user's account, and those that the user has set up. */
export const ModelSelectorGroup = { Server: 'server', User: 'user' } as const;
export type ModelSelectorGroup = ValueOf<typeof ModelSelectorGroup>;
