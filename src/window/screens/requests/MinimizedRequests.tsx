import { SESSION_AGNOSTIC_PERMISSION_SESSION_ID } from '@shared/cowork/constants';
import { t } from '@window/services/i18n';
import { Button } from '@window/widgets';
import { MessageCircleQuestionMark, ShieldQuestionMark } from 'lucide-react';
import { getPermissionPreviewText } from './rules/previewText';
import { isQuestionRequest } from './rules/questions';
import { useRequests } from './useRequests';

/** Buttons that reopen minimised requests, above the composer of their task. */
export function MinimizedRequests({ sessionId }: { sessionId?: string }) {
  const { minimized, restore } = useRequests();
  const waiting = minimized.filter(request =>
    [sessionId, SESSION_AGNOSTIC_PERMISSION_SESSION_ID].includes(request.sessionId),
  );
  if (waiting.length === 0) return null;
  return (
    <div className="flex flex-wrap gap-2 pb-2">
      {waiting.map(request => {
        const isQuestion = isQuestionRequest(request);
        const Icon = isQuestion ? MessageCircleQuestionMark : ShieldQuestionMark;
        return (
          <Button
            key={request.requestId}
            size="small"
            icon={<Icon size={14} className="text-warning" />}
            onClick={() => restore(request.requestId)}
          >
            {t(isQuestion ? 'requestShowQuestion' : 'requestShowApproval')}
            <span className="max-w-60 truncate text-text-muted">{getPermissionPreviewText(request)}</span>
          </Button>
        );
      })}
    </div>
  );
}
