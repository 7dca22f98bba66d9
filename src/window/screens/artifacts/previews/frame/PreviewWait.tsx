import { t } from '@window/services/i18n';
import { Spinner } from '@window/widgets';

/** Stands where something is about to be shown; seen only when that takes a while. */
export function PreviewWait() {
  return (
    <div
      role="status"
      aria-label={t('artifactDocumentLoading')}
      className="grid h-full place-items-center text-text-muted"
    >
      <Spinner className="size-5" />
    </div>
  );
}
