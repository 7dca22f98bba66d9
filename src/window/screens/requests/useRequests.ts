import type { CoworkPendingPermission } from '@shared/cowork/records';
import { coworkSlice } from '@window/state/cowork';
import { useAppDispatch, useAppSelector } from '@window/state/store';

const { minimizePermission, restorePermission } = coworkSlice.actions;

/** What the agents wait for. A request that was put aside leaves its place to the next one. */
export function useRequests() {
  const pending = useAppSelector(({ cowork }) => cowork.pendingPermissions);
  const minimizedIds = useAppSelector(({ cowork }) => cowork.minimizedPermissionIds);
  const dispatch = useAppDispatch();
  const isMinimized = ({ requestId }: CoworkPendingPermission) => minimizedIds.includes(requestId);
  return {
    /** The one on screen: the first that was not put aside. */
    shown: pending.find(request => !isMinimized(request)),
    minimized: pending.filter(isMinimized),
    minimize: (requestId: string) => void dispatch(minimizePermission(requestId)),
    restore: (requestId: string) => void dispatch(restorePermission(requestId)),
  };
}
