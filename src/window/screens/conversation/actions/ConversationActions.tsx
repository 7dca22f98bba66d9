import { t } from '@window/services/i18n';
import { coworkSlice } from '@window/state/cowork';
import { store, useAppSelector } from '@window/state/store';
import { IconButton } from '@window/widgets';
import { MessageCircleQuestionMark } from 'lucide-react';
import { PanelButton } from '../../artifacts';
import { SIDE_CHAT_BUTTON } from '../sideChat/usePanelGeometry';

const { openBtwThread, closeBtwThread } = coworkSlice.actions;

/** What can be done with the open task, at the right of the top bar. */
export function ConversationActions({ sessionId }: { sessionId: string }) {
  const isAside = useAppSelector(({ cowork }) => cowork.btwThreadsBySessionId[sessionId]?.isOpen === true);
  return (
    <div className="ml-auto flex shrink-0 gap-1 [-webkit-app-region:no-drag]">
      <IconButton
        {...{ [SIDE_CHAT_BUTTON]: '' }}
        label={t('coworkSideChat')}
        aria-pressed={isAside}
        onClick={() => store.dispatch(isAside ? closeBtwThread(sessionId) : openBtwThread({ sessionId }))}
        className="aria-pressed:bg-surface-hover aria-pressed:text-foreground"
      >
        <MessageCircleQuestionMark size={16} />
      </IconButton>
      <PanelButton sessionId={sessionId} />
    </div>
  );
}
