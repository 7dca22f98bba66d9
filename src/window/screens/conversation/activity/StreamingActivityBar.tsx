/*
 * Renders a moving bar with a text that follows the agent's work. An effect runs two timers that
 * start again with each new messages array, and their flags tell how long it has been silent. The
 * text is chosen from these flags, the messages and the number of running helpers in the store.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { useEffect, useState } from 'react';
import { getStreamingActivityStatusText, isWaitingForHelpers } from './statusText';

/**
 * Silence after which the text says that the model is still being waited for.
 */
const MODEL_RESPONSE_WAITING_HINT_DELAY_MS = 15_000;
/**
 * Silence after which running helpers, rather than the agent, are taken to be at work.
 */
const QUIET_AFTER_MS = 1_500;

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
  const [isQuiet, setQuiet] = useState(false);
  const [isLongWaiting, setLongWaiting] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the wait begins anew with every piece of news
  useEffect(() => {
    // The flags outlive the effect, so without this reset the text of a long wait would remain
    // after news had come.
    setQuiet(false);
    setLongWaiting(false);
    // Neither flag affects the text during maintenance, so no timers are needed.
    if (isContextMaintenance) return;
    const timers = [
      setTimeout(() => setQuiet(true), QUIET_AFTER_MS),
      setTimeout(() => setLongWaiting(true), MODEL_RESPONSE_WAITING_HINT_DELAY_MS),
    ];
    // Runs before the next effect and on unmount, so an old timer cannot mark a fresh wait as
    // long.
    return () => timers.forEach(clearTimeout);
  }, [messages, isContextMaintenance]);

  // Selects a number, so changes to the runs that leave the count equal cause no render.
  const helperCount = useAppSelector(
    ({ subagent }) => subagent.runs.filter(({ status }) => status === 'running').length,
  );
  const describe = () => {
    // A question to the user outranks everything else, maintenance included.
    if (isWaitingForUser) return t('coworkWaitingForUser');
    // With one running helper, no open call and 1.5 seconds of silence, this names the helper.
    // With no helper running, the same silence falls through to the general text.
    if (helperCount > 0 && !isContextMaintenance && isWaitingForHelpers(messages, isQuiet)) {
      return helperCount === 1 ? t('coworkWaitingForHelper') : t('coworkWaitingForHelpers', { count: helperCount });
    }
    return getStreamingActivityStatusText(messages, isContextMaintenance, isLongWaiting);
  };
  return (
    <div className="flex h-full items-center gap-2.5 text-small text-text-muted">
      <span className="relative h-0.5 w-8 overflow-hidden rounded-full bg-primary/20">
        <span className="absolute inset-y-0 w-1/2 animate-sweep rounded-full bg-primary" />
      </span>
      <span className="min-w-0 truncate">{describe()}</span>
    </div>
  );
}
