import type { CoworkPendingPermission } from '@shared/cowork/records';
import { useAppSelector } from '@window/state/store';
import { useState } from 'react';

export interface OpenRequests {
  /** The one on screen: the first that was not put aside. */
  shown?: CoworkPendingPermission;
  minimized: CoworkPendingPermission[];
  minimize(requestId: string): void;
  restore(requestId: string): void;
}

/** What the agents wait for. A request that was put aside leaves its place to the next one. */
export function useRequests(): OpenRequests {
  const pending = useAppSelector(({ cowork }) => cowork.pendingPermissions);
  const [asideIds, setAsideIds] = useState<string[]>([]);
  const isAside = ({ requestId }: CoworkPendingPermission) => asideIds.includes(requestId);
  return {
    shown: pending.find(request => !isAside(request)),
    minimized: pending.filter(isAside),
    minimize: requestId => setAsideIds(ids => [...ids, requestId]),
    restore: requestId => setAsideIds(ids => ids.filter(id => id !== requestId)),
  };
}
