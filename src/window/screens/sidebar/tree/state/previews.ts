import type { CoworkSessionSummary } from '@shared/cowork/records';
import { agentIdOf } from './taskNode';

export type TaskPreviews = Readonly<Record<string, readonly CoworkSessionSummary[]>>;

/** Later records of a session take the place of earlier ones. */
export function mergeSessions(
  loaded: readonly CoworkSessionSummary[],
  page: readonly CoworkSessionSummary[],
): CoworkSessionSummary[] {
  return [...new Map([...loaded, ...page].map(session => [session.id, session])).values()];
}

const SHOWN_FIELDS = ['title', 'status', 'pinned', 'pinOrder', 'updatedAt', 'createdAt'] as const;

export const hasSessionChanged = (before: CoworkSessionSummary, after: CoworkSessionSummary): boolean =>
  SHOWN_FIELDS.some(field => before[field] !== after[field]) || agentIdOf(before) !== agentIdOf(after);

/** Returns the same map if it holds none of the sessions, which avoids a render. */
export function removeAgentSidebarTaskPreviews(previews: TaskPreviews, sessionIds: readonly string[]): TaskPreviews {
  const isRemoved = ({ id }: CoworkSessionSummary) => sessionIds.includes(id);
  const touched = Object.entries(previews).filter(([, sessions]) => sessions.some(isRemoved));
  if (touched.length === 0) return previews;
  const kept = touched.map(([agentId, sessions]) => [agentId, sessions.filter(session => !isRemoved(session))]);
  return { ...previews, ...Object.fromEntries(kept) };
}

/** Brings the loaded lists in step with what the window has heard of sessions since. */
export function followSessions(previews: TaskPreviews, sessions: readonly CoworkSessionSummary[]): TaskPreviews {
  const known = new Map(
    Object.values(previews)
      .flat()
      .map(session => [session.id, session]),
  );
  const changed = sessions.filter(session => {
    const before = known.get(session.id);
    return before ? hasSessionChanged(before, session) : agentIdOf(session) in previews;
  });
  if (changed.length === 0) return previews;

  const next = {
    ...removeAgentSidebarTaskPreviews(
      previews,
      changed.map(({ id }) => id),
    ),
  };
  for (const session of changed) {
    const agentId = agentIdOf(session);
    if (next[agentId]) next[agentId] = [...next[agentId], session];
  }
  return next;
}
