import type { Artifact } from '@window/services/artifacts';

/** The same list every time, so that nothing is drawn again because of it. */
export const NO_ARTIFACTS: readonly Artifact[] = [];
