/*
 * Connects the usage ring to the store and puts a confirmation in front of the compaction. A click
 * on the ring asks `mayCompact` first; only then does the popover open, and its main button starts
 * the work in the service. Refusals and toggles are logged and reported, and a running session is
 * also explained to the user by a toast.
 */
import { CoworkSessionStatus } from '@shared/cowork/enums';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { showToast } from '@window/services/windowEvents';
import { store, useAppSelector } from '@window/state/store';
import { Button, Popover } from '@window/widgets';
import { useEffect, useState } from 'react';
import { reportConversationControl } from '../analytics';
import { logDiagnostic } from '../diagnostics';
import { ContextUsageIndicator } from './ContextUsageIndicator';

/** The ring beside the send button. It offers to shorten the conversation, and asks before it does. */
export function ContextControl({ sessionId }: { sessionId: string }) {
  const usage = useAppSelector(({ cowork }) => cowork.contextUsageBySessionId[sessionId]);
  const isCompacting = useAppSelector(({ cowork }) => cowork.compactingSessionIds.includes(sessionId));
  const [isOpen, setIsOpen] = useState(false);
  // Until the next turn nothing else asks for the figures.
  useEffect(() => coworkService.scheduleContextUsageRefresh(sessionId, false), [sessionId]);

  const toggle = (next: boolean) => {
    // Opening is checked, closing is not, so the popover can be closed even if a turn has started
    // meanwhile.
    if (next && !mayCompact(sessionId)) return;
    logDiagnostic('debug', 'manual context compaction confirmation toggled.');
    reportConversationControl(next ? 'context_compact_confirm_open' : 'context_compact_confirm_close', {
      targetOpen: next,
    });
    setIsOpen(next);
  };
  return (
    <Popover
      isOpen={isOpen}
      onOpenChange={toggle}
      side="top"
      align="end"
      label={t('coworkContextCompactTitle')}
      className="w-72"
      trigger={
        <ContextUsageIndicator
          usage={usage}
          compacting={isCompacting}
          active={isOpen}
          showTooltip={!isOpen}
          onCompact={() => toggle(!isOpen)}
        />
      }
    >
      <div className="p-2">
        <p className="font-medium">{t('coworkContextCompactTitle')}</p>
        <p className="pt-1 pb-3 text-text-secondary">{t('coworkContextCompactText')}</p>
        <div className="flex justify-end gap-2">
          <Button size="small" onClick={() => toggle(false)}>
            {t('cancel')}
          </Button>
          <Button
            size="small"
            look="primary"
            onClick={() => {
              // Sets the state directly instead of calling `toggle`, so a confirmed compaction is
              // not reported as a closed confirmation.
              setIsOpen(false);
              void coworkService.compactContext(sessionId);
            }}
          >
            {t('coworkContextCompact')}
          </Button>
        </div>
      </div>
    </Popover>
  );
}

/**
 * Tells whether a compaction may start now, and leaves a trace of the reason when it may not.
 */
function mayCompact(sessionId: string): boolean {
  // Read from the store at the moment of the click rather than from the last render, so a turn
  // that has just begun counts.
  const { currentSession, isStreaming, compactingSessionIds } = store.getState().cowork;
  // Gives false, so a caller can refuse and return in one step.
  const refuse = (reason: string, why: string) => {
    logDiagnostic('debug', `manual context compaction was ignored because ${why}.`);
    reportConversationControl('context_compact_blocked', { reason });
    return false;
  };
  // Checked first: during a compaction the refusal is silent, without the toast about a running
  // session.
  if (compactingSessionIds.includes(sessionId)) return refuse('context_busy', 'compaction is already running');
  // Both signs must be clear, the streaming flag and the session's own status. With no current
  // session the status is undefined and does not block.
  if (!isStreaming && currentSession?.status !== CoworkSessionStatus.Running) return true;
  showToast(t('coworkContextCompactBlockedRunning'));
  return refuse('session_running', 'the session is still running');
}
