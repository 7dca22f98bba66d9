/*
 * Shows the results of a turn as cards, at first no more than three, with a button to unfold and
 * fold the rest. Duplicates are removed before counting, so the limit and the number on the button
 * refer to the cards that can really be seen.
 */
import { type Artifact, dedupeArtifactsForDisplay } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { Button } from '@window/widgets';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { useMemo, useState } from 'react';
import { ArtifactPreviewCard } from './ArtifactPreviewCard';

const SHOWN_AT_FIRST = 3;

interface ArtifactCardsProps {
  artifacts: readonly Artifact[];
  /** The session's working directory. */
  localServiceDirectory?: string;
}

/** What the agent made in a turn. */
export function ArtifactCards({ artifacts, localServiceDirectory }: ArtifactCardsProps) {
  const [isExpanded, setExpanded] = useState(false);
  const cards = useMemo(
    () => dedupeArtifactsForDisplay(artifacts, { defaultProjectDirectory: localServiceDirectory }),
    [artifacts, localServiceDirectory],
  );
  // Five cards give 2 hidden ones, so slice shows 3; unfolded it is 0 and all five appear. With
  // two cards the difference is -1, which Math.max lifts to 0.
  const hidden = isExpanded ? 0 : Math.max(0, cards.length - SHOWN_AT_FIRST);
  const Icon = hidden ? ChevronDown : ChevronUp;
  return (
    <div className="mt-3 flex flex-col items-start gap-2">
      {cards.slice(0, cards.length - hidden).map(artifact => (
        <ArtifactPreviewCard key={artifact.id} artifact={artifact} />
      ))}
      {cards.length > SHOWN_AT_FIRST && (
        <Button
          look="quiet"
          size="small"
          icon={<Icon aria-hidden="true" className="size-3.5" />}
          onClick={() => setExpanded(!isExpanded)}
        >
          {hidden ? t('artifactPreviewCardShowMore', { count: hidden }) : t('artifactPreviewCardShowLess')}
        </Button>
      )}
    </div>
  );
}
