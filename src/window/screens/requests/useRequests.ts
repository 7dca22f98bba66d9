import type { CoworkPendingPermission } from '@shared/cowork/records';
import { coworkSlice } from '@window/state/cowork';
import { useAppDispatch, useAppSelector } from '@window/state/store';

const { minimizePermission, restorePermission } = coworkSlice.actions;

/** Open requests of all agents. When one is minimised, the next one is shown. */
export function useRequests() {
  const pending = useAppSelector(({ cowork }) => cowork.pendingPermissions);
  const minimizedIds = useAppSelector(({ cowork }) => cowork.minimizedPermissionIds);
  const dispatch = useAppDispatch();
  const isMinimized = ({ requestId }: CoworkPendingPermission) => minimizedIds.includes(requestId);
  return {
    /** The request on screen: the first that is not minimised. */
    shown: pending.find(request => !isMinimized(request)),
    minimized: pending.filter(isMinimized),
    minimize: (requestId: string) => void dispatch(minimizePermission(requestId)),
    restore: (requestId: string) => void dispatch(restorePermission(requestId)),
  };
}
