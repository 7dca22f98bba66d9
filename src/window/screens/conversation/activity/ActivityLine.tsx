/*
 * Shows the activity bar while streaming or context maintenance runs, and afterwards leaves a
 * hidden text that tells screen readers how the turn ended. The running state comes from the
 * store, the messages and the final status from the session prop.
 */
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { newestMessage, reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { useState } from 'react';
import { getSystemMessageText } from '../assistant/system/systemText';
import { StreamingActivityBar } from './StreamingActivityBar';

/**
 * One shared array, because the bar restarts its timers whenever the identity of its messages
 * changes. A new empty array per render would keep the waiting hints from appearing.
 */
const NOT_LOADED: readonly CoworkMessage[] = [];

/** Status line above the composer. Its height never changes, and it is the only live region for screen readers. */
export function ActivityLine({ session }: { session: CoworkSession }) {
  const { id } = session;
  // This flag is not tied to a session, unlike the two below, which are matched by id.
  const isStreaming = useAppSelector(({ cowork }) => cowork.isStreaming);
  const isContextMaintenance = useAppSelector(({ cowork }) => cowork.contextMaintenanceSessionIds.includes(id));
  const isWaitingForUser = useAppSelector(({ cowork }) =>
    cowork.pendingPermissions.some(({ sessionId }) => sessionId === id),
  );
  const [hasStreamed, setHasStreamed] = useState(isStreaming);
  // Setting state during render makes React render again at once; the guard ends that after one
  // round. The flag then stays set while mounted, so a conversation opened after its turn had
  // ended announces nothing.
  if (isStreaming && !hasStreamed) setHasStreamed(true);

  return (
    <div role="status" className="mx-auto h-7 w-full max-w-[808px] shrink-0 px-6">
      {isStreaming || isContextMaintenance ? (
        <StreamingActivityBar
          messages={reachesEnd(session) ? session.messages : NOT_LOADED}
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
function describeEnd(session: CoworkSession): string {
  const last = newestMessage(session);
  // Checked before the status, so an error is spoken even if the session is already idle.
  if (last?.metadata?.error) return getSystemMessageText(last);
  return session.status === CoworkSessionStatus.Idle ? '' : t('coworkTurnFinished');
}
