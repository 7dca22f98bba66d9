import { coworkService } from '@window/services/cowork';
import { useEffect, useState } from 'react';

/** The last word on the agent runtime; null until there is one. */
export function useEngineStatus() {
  const [status, setStatus] = useState(coworkService.getOpenClawEngineStatusSnapshot);
  useEffect(() => {
    const stopListening = coworkService.onOpenClawEngineStatus(setStatus);
    // The answer reaches the listener too.
    coworkService.getOpenClawEngineStatus().catch(error => console.warn('[App] failed to get engine status:', error));
    return stopListening;
  }, []);
  return status;
}
