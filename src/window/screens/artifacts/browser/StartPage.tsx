/*
 * Lists the local web services recorded for one session as buttons, and hands the address of a
 * pressed one to onOpen. The session's artifacts come from the store, are reduced to one service
 * for each port and cut to the display limit. With no service left, the heading says so and no
 * buttons follow.
 */
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { Globe } from 'lucide-react';
import { useMemo } from 'react';
import { getSessionLocalServices, mergeLocalServices } from './localServices';

interface StartPageProps {
  sessionId: string;
  onOpen(url: string): void;
}

/** Offers the web services that the agent has started. */
export function StartPage({ sessionId, onOpen }: StartPageProps) {
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[sessionId]);
  // Nothing discovered is passed in, so the merge adds no running services here and only applies
  // the limit of eight. The memo keeps the list until the session's artifacts change.
  const services = useMemo(() => mergeLocalServices(getSessionLocalServices(artifacts), []), [artifacts]);
  return (
    <div className="absolute inset-0 overflow-y-auto bg-background p-6">
      <div className="mx-auto flex max-w-md flex-col gap-1">
        <h2 className="mb-2 text-text-secondary">
          {t(services.length ? 'artifactBrowserServices' : 'artifactBrowserNoServices')}
        </h2>
        {services.map(({ id, title, url }) => (
          <button
            key={id}
            type="button"
            className="flex min-w-0 items-center gap-3 rounded-lg px-3 py-2 text-left hover:bg-surface-hover"
            onClick={() => onOpen(url)}
          >
            <Globe size={16} className="shrink-0 text-primary" />
            <span className="min-w-0">
              <span className="block truncate">{title}</span>
              <span className="block truncate text-small text-text-muted">{url}</span>
            </span>
          </button>
        ))}
      </div>
    </div>
  );
}
