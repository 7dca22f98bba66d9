import { useEffect, useState } from 'react';
import { coworkService } from '../cowork';

/** Latest status of the agent runtime, or null before the first one arrives. */
export function useEngineStatus() {
  const [status, setStatus] = useState(coworkService.getOpenClawEngineStatusSnapshot);
  useEffect(() => {
    const stopListening = coworkService.onOpenClawEngineStatus(setStatus);
    // The answer also goes to the listener, so it need not be used here.
    coworkService.getOpenClawEngineStatus().catch(error => console.warn('[App] failed to get engine status:', error));
    return stopListening;
  }, []);
  return status;
}
