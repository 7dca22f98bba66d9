/*
 * Records context usage, compaction notices and running context work per session. Usage and
 * notices are overwritten under the session's id, while the two activity flags are lists of ids in
 * which presence means active.
 */
import type { PayloadAction } from '@reduxjs/toolkit';
import type { CoworkContextUsage } from '@shared/cowork/records';
import type { CoworkState } from './state';

export const contextActions = {
  setContextUsage(state: CoworkState, { payload }: PayloadAction<CoworkContextUsage>) {
    state.contextUsageBySessionId[payload.sessionId] = payload;
  },

  markCompactionNotified(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; compactionCount: number }>,
  ) {
    state.notifiedCompactionBySessionId[payload.sessionId] = payload.compactionCount;
  },

  setContextCompacting(state: CoworkState, { payload }: PayloadAction<{ sessionId: string; compacting: boolean }>) {
    state.compactingSessionIds = withMember(state.compactingSessionIds, payload.sessionId, payload.compacting);
  },

  setContextMaintenance(state: CoworkState, { payload }: PayloadAction<{ sessionId: string; active: boolean }>) {
    state.contextMaintenanceSessionIds = withMember(
      state.contextMaintenanceSessionIds,
      payload.sessionId,
      payload.active,
    );
  },
};

/**
 * Removing the id first keeps it from appearing twice, even if it is switched on repeatedly.
 * Adding a to a, b gives b, a; removing an absent id changes no members.
 */
function withMember(ids: string[], id: string, isMember: boolean): string[] {
  const others = ids.filter(other => other !== id);
  return isMember ? [...others, id] : others;
}
