/*
 * Shows the conversation of a run from its session, with the messages cleaned and grouped into
 * turns. Artifacts come from the store under the id of the session. Whatever opens a preview
 * further down does so through the provider, which sets the viewed artifact here and so brings up
 * a dialog over the conversation.
 */
import type { CoworkSession } from '@shared/cowork/records';
import type { Artifact } from '@window/services/artifacts';
import { useAppSelector } from '@window/state/store';
import { Dialog } from '@window/widgets';
import { useMemo, useState } from 'react';
import { useFindArtifacts } from '../../artifacts/finding/useFindArtifacts';
import { PreviewOpenerProvider } from '../../artifacts/panel/previewOpener';
import { ArtifactRenderer } from '../../artifacts/previews';
import { createAnswerResolver } from '../../conversation/localFilePath';
import { ConversationTurnsView } from '../../conversation/turns/ConversationTurnsView';
import { useTurns } from '../../conversation/turns/useTurns';
import { cleanRunMessages } from './cleanRunMessages';

/** What was said in a run, and what the agent made. */
export function RunConversation({ session }: { session: CoworkSession }) {
  const { id, cwd, messages } = session;
  // The cleaned messages stay the same object until the session's messages change, so a drawing
  // for another reason, such as opening a preview, doesn't clean them again.
  const turns = useTurns(useMemo(() => cleanRunMessages(messages), [messages]));
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[id]);
  // Its setter is the provider's value as it stands. React keeps the setter the same between
  // drawings, so the provider doesn't make its readers draw again.
  const [viewed, setViewed] = useState<Artifact>();
  useFindArtifacts(session, false);
  return (
    <PreviewOpenerProvider value={setViewed}>
      <div className="@container">
        <ConversationTurnsView
          turns={turns}
          isWhole
          artifacts={artifacts}
          resolveLocalFilePath={useMemo(() => createAnswerResolver(cwd), [cwd])}
          localServiceDirectory={cwd}
        />
      </div>
      {viewed && (
        <Dialog
          title={viewed.fileName || viewed.title}
          onClose={() => setViewed(undefined)}
          className="h-[46rem] w-[60rem]"
        >
          <ArtifactRenderer artifact={viewed} />
        </Dialog>
      )}
    </PreviewOpenerProvider>
  );
}
