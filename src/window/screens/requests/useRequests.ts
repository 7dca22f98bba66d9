import { coworkSlice } from '@window/state/cowork';
import { store, useAppSelector } from '@window/state/store';
import { useEffect, useRef } from 'react';

const { showPermission } = coworkSlice.actions;

/** Open requests of all agents. At most one is on screen; the others wait above the composer. */
export function useRequests() {
  const pending = useAppSelector(({ cowork }) => cowork.pendingPermissions);
  const shownId = useAppSelector(({ cowork }) => cowork.shownPermissionId);
  return {
    pending,
    shown: pending.find(({ requestId }) => requestId === shownId),
    waiting: pending.filter(({ requestId }) => requestId !== shownId),
    show: (requestId: string) => void store.dispatch(showPermission(requestId)),
  };
}

/** A dialog would take the keys of somebody who types, so it opens only after a pause of this length. */
const PAUSE_MS = 1000;

/** Opens the oldest request that was not minimised, as soon as the user types nothing. */
export function useOpenNextRequest(): void {
  const lastKeyAt = useRef(Number.NEGATIVE_INFINITY);
  const isComposing = useRef(false);
  useEffect(() => {
    const onKey = ({ type }: Event) => {
      lastKeyAt.current = performance.now();
      isComposing.current = type === 'compositionstart' || (isComposing.current && type !== 'compositionend');
    };
    const events = ['keydown', 'compositionstart', 'compositionend'];
    for (const name of events) window.addEventListener(name, onKey, true);
    return () => {
      for (const name of events) window.removeEventListener(name, onKey, true);
    };
  }, []);

  const nextId = useAppSelector(({ cowork: { pendingPermissions, shownPermissionId, minimizedPermissionIds } }) => {
    if (pendingPermissions.some(({ requestId }) => requestId === shownPermissionId)) return undefined;
    return pendingPermissions.find(({ requestId }) => !minimizedPermissionIds.includes(requestId))?.requestId;
  });
  useEffect(() => {
    if (!nextId) return;
    let timer: ReturnType<typeof setTimeout>;
    const openAfterPause = () => {
      const remaining = isComposing.current ? PAUSE_MS : lastKeyAt.current + PAUSE_MS - performance.now();
      if (remaining > 0) timer = setTimeout(openAfterPause, remaining);
      else store.dispatch(showPermission(nextId));
    };
    openAfterPause();
    return () => clearTimeout(timer);
  }, [nextId]);
}
