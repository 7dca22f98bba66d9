/*
 * Lists the waiting requests as small buttons, each of which brings its request back on screen.
 * The shared requests hook supplies both the list and the function that shows an entry by its id.
 */
import type { CoworkPendingPermission } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { Button } from '@window/widgets';
import { MessageCircleQuestionMark, ShieldQuestionMark } from 'lucide-react';
import { getPermissionPreviewText } from './rules/previewText';
import { isQuestionRequest } from './rules/questions';
import { useRequests } from './useRequests';
import { useTaskTitle } from './useTaskTitle';

/** Buttons above the composer that open the requests of all tasks which are not on screen. */
export function MinimizedRequests() {
  const { waiting, show } = useRequests();
  // Returns nothing at all, so that no empty row with padding remains above the composer.
  if (waiting.length === 0) return null;
  return (
    <div className="flex flex-wrap gap-2 pb-2">
      {waiting.map(request => (
        <RequestChip key={request.requestId} request={request} onShow={() => show(request.requestId)} />
      ))}
    </div>
  );
}

/**
 * A component of its own because it calls a hook for each request, which is not allowed inside the
 * map callback.
 */
function RequestChip({ request, onShow }: { request: CoworkPendingPermission; onShow(): void }) {
  const taskTitle = useTaskTitle(request.sessionId);
  const isQuestion = isQuestionRequest(request);
  const Icon = isQuestion ? MessageCircleQuestionMark : ShieldQuestionMark;
  // A title 'Build' and a preview 'npm test' read 'Build: npm test'. If either is empty, the other
  // stands without the colon.
  return (
    <Button size="small" icon={<Icon size={14} className="text-warning" />} className="max-w-full" onClick={onShow}>
      {t(isQuestion ? 'requestShowQuestion' : 'requestShowApproval')}
      <span className="min-w-0 max-w-80 truncate text-text-muted">
        {[taskTitle, getPermissionPreviewText(request)].filter(Boolean).join(': ')}
      </span>
    </Button>
  );
}
