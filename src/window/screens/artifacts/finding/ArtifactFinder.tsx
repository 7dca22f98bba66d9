import type { CoworkSession } from '@shared/cowork/records';
import { useAppSelector } from '@window/state/store';
import { useAutoPreview } from './useAutoPreview';
import { useFindArtifacts } from './useFindArtifacts';

interface ArtifactFinderProps {
  sessionId: string;
  /** The panel has its place beside the conversation. Else nothing opens by itself. */
  hasRoom: boolean;
}

/** Draws nothing. It follows the conversation word by word, which nothing around it has to. */
export function ArtifactFinder({ sessionId, hasRoom }: ArtifactFinderProps) {
  const session = useAppSelector(({ cowork }) => cowork.currentSession);
  return session?.id === sessionId ? <Finder key={sessionId} session={session} hasRoom={hasRoom} /> : null;
}

function Finder({ session, hasRoom }: { session: CoworkSession; hasRoom: boolean }) {
  const isStreaming = useAppSelector(({ cowork }) => cowork.isStreaming);
  useFindArtifacts(session, isStreaming);
  useAutoPreview(session, isStreaming, hasRoom);
  return null;
}
