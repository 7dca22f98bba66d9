import { useAppSelector } from '@window/state/store';

/** Title of a task that is not the open one. */
export const useTaskTitle = (sessionId: string): string | undefined =>
  useAppSelector(({ cowork }) =>
    cowork.currentSessionId === sessionId ? undefined : cowork.sessions.find(({ id }) => id === sessionId)?.title,
  );
