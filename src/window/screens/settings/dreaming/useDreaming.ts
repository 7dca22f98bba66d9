import type { DreamDiary, DreamingStatus } from '@shared/memory/dreaming';
import { t } from '@window/services/i18n';
import { useEffect, useMemo, useState } from 'react';

/** What the runtime tells of its sweeps. Nothing is loaded while they are switched off. */
export function useDreaming(enabled: boolean, frequency: string) {
  const [loaded, setLoaded] = useState<Partial<DreamingStatus>>();
  const [loadError, setLoadError] = useState('');
  const [diary, setDiary] = useState<DreamDiary>();
  const [isLoadingDiary, setIsLoadingDiary] = useState(false);

  const loadStatus = async () => {
    setLoadError('');
    try {
      const answer = await window.desktopBridge.cowork.getDreamingStatus();
      if (!answer.success) setLoadError(answer.error);
      else if (answer.data) setLoaded(answer.data);
    } catch (error) {
      console.error('Failed to load the dreaming status:', error);
      setLoadError(t('coworkDreamingLoadError'));
    }
  };
  const loadDiary = async () => {
    setIsLoadingDiary(true);
    // After a failure the earlier diary stays.
    const answer = await window.desktopBridge.cowork.getDreamDiary().catch(() => undefined);
    if (answer?.success && answer.data) setDiary(answer.data);
    setIsLoadingDiary(false);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time that it is switched on
  useEffect(() => {
    if (!enabled) return;
    void loadStatus();
    void loadDiary();
  }, [enabled]);

  const status = useMemo(() => completeStatus(loaded, enabled, frequency), [loaded, enabled, frequency]);
  return { status, diary, isLoadingDiary, loadError, loadDiary };
}

/** Fills in what the runtime has not told. The switch and the schedule count as the user has set them here. */
function completeStatus(
  loaded: Partial<DreamingStatus> | undefined,
  enabled: boolean,
  frequency: string,
): DreamingStatus {
  const phase = { enabled, cron: frequency };
  const known = enabled && loaded?.enabled ? loaded.phases : undefined;
  return {
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    shortTermCount: 0,
    groundedSignalCount: 0,
    totalSignalCount: 0,
    promotedToday: 0,
    promotedTotal: 0,
    shortTermEntries: [],
    promotedEntries: [],
    ...loaded,
    enabled,
    phases: { light: phase, deep: phase, rem: phase, ...known },
  };
}
