import type { CoworkMessage } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { useEffect, useState } from 'react';
import { getStreamingActivityStatusText } from './statusText';

const MODEL_RESPONSE_WAITING_HINT_DELAY_MS = 15_000;

interface StreamingActivityBarProps {
  messages: readonly CoworkMessage[];
  isContextMaintenance?: boolean;
  /** The agent has asked the user something. */
  isWaitingForUser?: boolean;
}

/** Says in words what the agent is busy with. */
export function StreamingActivityBar({
  messages,
  isContextMaintenance = false,
  isWaitingForUser = false,
}: StreamingActivityBarProps) {
  const [isLongWaiting, setLongWaiting] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the wait begins anew with every piece of news
  useEffect(() => {
    setLongWaiting(false);
    if (isContextMaintenance) return;
    const timer = setTimeout(() => setLongWaiting(true), MODEL_RESPONSE_WAITING_HINT_DELAY_MS);
    return () => clearTimeout(timer);
  }, [messages, isContextMaintenance]);

  const text = isWaitingForUser
    ? t('coworkWaitingForUser')
    : getStreamingActivityStatusText(messages, isContextMaintenance, isLongWaiting);
  return (
    <div className="flex h-full items-center gap-2.5 text-small text-text-muted">
      <span className="relative h-0.5 w-8 overflow-hidden rounded-full bg-primary/20">
        <span className="absolute inset-y-0 w-1/2 animate-sweep rounded-full bg-primary" />
      </span>
      <span className="min-w-0 truncate">{text}</span>
    </div>
  );
}
