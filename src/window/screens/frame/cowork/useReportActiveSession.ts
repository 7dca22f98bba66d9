import { coworkService } from '@window/services/cowork';
import { useEffect } from 'react';

/** Keeps the main process informed of the session on screen, or of none, also after the page was loaded anew. */
export function useReportActiveSession(sessionId: string | null): void {
  useEffect(() => coworkService.reportActiveSession(sessionId), [sessionId]);
}
