import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkSession } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { useState } from 'react';
import { getSystemMessageText } from '../assistant/system/systemText';
import { StreamingActivityBar } from './StreamingActivityBar';

/** Status line above the composer. Its height never changes, and it is the only live region for screen readers. */
export function ActivityLine({ session }: { session: CoworkSession }) {
  const { id, messages } = session;
  const isStreaming = useAppSelector(({ cowork }) => cowork.isStreaming);
  const isContextMaintenance = useAppSelector(({ cowork }) => cowork.contextMaintenanceSessionIds.includes(id));
  const isWaitingForUser = useAppSelector(({ cowork }) =>
    cowork.pendingPermissions.some(({ sessionId }) => sessionId === id),
  );
  const [hasStreamed, setHasStreamed] = useState(isStreaming);
  if (isStreaming && !hasStreamed) setHasStreamed(true);

  return (
    <div role="status" className="mx-auto h-7 w-full max-w-[808px] shrink-0 px-6">
      {isStreaming || isContextMaintenance ? (
        <StreamingActivityBar
          messages={messages}
          isContextMaintenance={isContextMaintenance}
          isWaitingForUser={isWaitingForUser}
        />
      ) : (
        hasStreamed && <span className="sr-only">{describeEnd(session)}</span>
      )}
    </div>
  );
}

/** Text for the end of a turn. A turn that the user stopped needs none. */
function describeEnd({ status, messages }: CoworkSession): string {
  const last = messages.at(-1);
  if (last?.metadata?.error) return getSystemMessageText(last);
  return status === CoworkSessionStatus.Idle ? '' : t('coworkTurnFinished');
}
