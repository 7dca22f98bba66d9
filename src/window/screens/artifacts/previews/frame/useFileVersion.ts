import type { Artifact } from '@window/services/artifacts';
import { useCallback } from 'react';
import { describeReadFailure } from './failures';
import { type Loaded, useLoaded } from './useLoaded';

/** For views that fetch their file themselves: its newest version that was there. */
export function useFileVersion({ contentVersion = 0, filePath = '' }: Artifact): Loaded<number> {
  const load = useCallback(async () => {
    const answer = await window.desktopBridge.dialog.statFile(filePath);
    if (!answer?.success) throw new Error(describeReadFailure(answer?.error));
    return contentVersion;
  }, [contentVersion, filePath]);
  return useLoaded(load);
}
