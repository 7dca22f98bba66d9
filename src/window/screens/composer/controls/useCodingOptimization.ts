import { coworkService } from '@window/services/cowork';
import { useAppSelector } from '@window/state/store';
import { useState } from 'react';

/** A session keeps its own choice; a new task begins with that of the settings. */
export function useCodingOptimization(sessionId?: string) {
  const [ofNewTask, setOfNewTask] = useState<boolean>();
  const isEnabled = useAppSelector(({ cowork }) => {
    const bySettings = cowork.config.codingOptimizationEnabled ?? true;
    return sessionId ? (cowork.currentSession?.codingOptimized ?? bySettings) : (ofNewTask ?? bySettings);
  });
  const change = (enabled: boolean) =>
    sessionId ? coworkService.updateSessionCodingOptimization(sessionId, enabled) : setOfNewTask(enabled);
  return [isEnabled, change] as const;
}
