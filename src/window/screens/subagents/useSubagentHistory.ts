import type { CoworkMessage } from '@shared/cowork/records';
import type { SubagentRun } from '@shared/cowork/subagents';
import { watchSubagentRuns } from '@window/services/cowork/subagents';
import { useEffect, useState } from 'react';

/** The conversation of one helper. While it works, it is loaded again and again. */
export function useSubagentHistory({ id, parentSessionId, sessionKey, status }: SubagentRun) {
  const [messages, setMessages] = useState<CoworkMessage[]>([]);
  const [isLoading, setIsLoading] = useState(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: its end brings the last messages
  useEffect(() => {
    let isGone = false;
    const load = async () => {
      const request = { parentSessionId, agentId: id, ...(sessionKey && { sessionKey }) };
      const answer = await window.desktopBridge.cowork.getSubTaskHistory(request).catch(() => undefined);
      if (isGone) return;
      // After a failure the earlier messages stay.
      if (answer?.success && answer.messages) setMessages(answer.messages);
      setIsLoading(false);
    };
    void load();
    const stopWatching = watchSubagentRuns(load);
    return () => {
      isGone = true;
      stopWatching();
    };
  }, [id, parentSessionId, sessionKey, status]);
  return { messages, isLoading };
}
