/*
 * Shows the heading above the agents with a button to create one, which is transparent until the
 * header is hovered or the button has the focus, and so stays within reach of the keyboard.
 */
import { t } from '@window/services/i18n';
import { IconButton } from '@window/widgets';
import { Plus } from 'lucide-react';

/** Stays at the top while the tree scrolls. */
export function MyAgentSidebarHeader({ onCreateAgent }: { onCreateAgent(): void }) {
  return (
    <header className="group sticky top-0 z-20 flex h-8 items-center justify-between bg-surface pr-0.5 pl-2">
      <h2 className="text-small text-text-muted">{t('myAgents')}</h2>
      <IconButton
        label={t('createNewAgent')}
        size="small"
        onClick={onCreateAgent}
        className="opacity-0 focus-visible:opacity-100 group-focus-within:opacity-100 group-hover:opacity-100"
      >
        <Plus size={16} />
      </IconButton>
    </header>
  );
}
