/*
 * Asks for confirmation before an agent is deleted, and lists its tasks just to count them. The
 * question is shown at once without a number, and stays that way if the request is unsuccessful.
 */
import { getAgentDisplayName } from '@window/services/agents/identity';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import type { AgentSummary } from '@window/state/agentSlice';
import { ConfirmDialog } from '@window/widgets';
import { useEffect, useState } from 'react';

const COUNTED_TASKS = 1000;

interface DeleteAgentDialogProps {
  agent: AgentSummary;
  onConfirm(): void;
  onCancel(): void;
}

/** Says how many tasks go with the agent. */
export function DeleteAgentDialog({ agent, onConfirm, onCancel }: DeleteAgentDialogProps) {
  const [count, setCount] = useState('');
  useEffect(() => {
    void coworkService.listSessionsForAgentPreview(agent.id, COUNTED_TASKS, 0).then(answer => {
      // Twelve tasks give '12', and a full page with more behind it gives '1000+'. No tasks give
      // an empty text, which selects the message without a count.
      if (answer.success) setCount(`${answer.sessions.length || ''}${answer.hasMore ? '+' : ''}`);
    });
  }, [agent.id]);
  return (
    <ConfirmDialog
      title={t('agentDeleteTitle', { name: getAgentDisplayName(agent) })}
      message={count ? t('agentDeleteMessageWithTasks', { count }) : t('agentDeleteMessage')}
      confirmLabel={t('agentDelete')}
      isDangerous
      onConfirm={onConfirm}
      onCancel={onCancel}
    />
  );
}
