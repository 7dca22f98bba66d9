/*
 * Renders the bar above the slides, with its own text for one.
 */
import { t } from '@window/services/i18n';

export const SlideCount = ({ count }: { count: number }) => (
  <div className="shrink-0 border-b px-4 py-1.5 text-small text-text-muted">
    {t(count === 1 ? 'artifactSingleSlide' : 'artifactSlideCount', { count })}
  </div>
);
