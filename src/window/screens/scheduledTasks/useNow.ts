import { nextRunTextChangesAt } from '@window/services/scheduledTasks/labels/scheduleLabel';
import { useAppSelector } from '@window/state/store';
import { createContext, useContext, useEffect, useState } from 'react';

/** The time that all texts of the page go by. */
const NowContext = createContext(0);
export const NowProvider = NowContext.Provider;
export const useNow = () => useContext(NowContext);

const RUNNING_MS = 1_000;
/** Timers can't be longer. */
const LONGEST_MS = 24 * 60 * 60_000;

/** Ticks only when a text of the page changes: each second during a run, else when the next run comes closer. */
export function useClock(): number {
  const tasks = useAppSelector(({ scheduledTask }) => scheduledTask.tasks);
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const look = () => setNow(Date.now());
    const changes = tasks.flatMap(({ state: { runningAtMs, nextRunAtMs } }) => [
      ...(runningAtMs ? [now + RUNNING_MS] : []),
      ...(nextRunAtMs && nextRunAtMs > now ? [nextRunTextChangesAt(nextRunAtMs, now)] : []),
    ]);
    const pause = Math.min(...changes, now + LONGEST_MS) - Date.now();
    const timer = setTimeout(look, Math.max(0, pause));
    // Timers of a hidden page are late, and those of a sleeping computer stand still.
    document.addEventListener('visibilitychange', look);
    window.addEventListener('focus', look);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', look);
      window.removeEventListener('focus', look);
    };
  }, [tasks, now]);
  return now;
}
