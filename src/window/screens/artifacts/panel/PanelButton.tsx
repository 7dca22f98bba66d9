/*
 * Draws a button whose label, icon and aria-expanded follow the session's flag in the store. A
 * press goes to togglePanel, which reads the flag anew and also moves the focus.
 */
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { ArtifactPanelIcon, IconButton } from '@window/widgets';
import { togglePanel } from './togglePanel';

/** Shows and hides the panel of a session. */
export function PanelButton({ sessionId }: { sessionId: string }) {
  // A session without an entry counts as closed.
  const isOpen = useAppSelector(({ artifact }) => artifact.panelOpenBySession[sessionId] === true);
  return (
    <IconButton
      label={t(isOpen ? 'artifactPanelClose' : 'artifactPanelOpen')}
      aria-expanded={isOpen}
      onClick={() => togglePanel(sessionId)}
    >
      <ArtifactPanelIcon open={isOpen} className="size-4" />
    </IconButton>
  );
}
