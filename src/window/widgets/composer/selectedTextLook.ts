import { CoworkSelectedTextSource } from '@shared/cowork/enums';
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { t } from '@window/services/i18n';

/** In characters. */
const PANEL_FRAME = 6;
const PANEL_MIN = 24;
const PANEL_MAX = 64;

/** Names the file that an excerpt comes from. Excerpts of answers need no name. */
export function getSourceLabel(snippet: CoworkSelectedTextSnippet): string | undefined {
  const title = 'sourceTitle' in snippet ? snippet.sourceTitle?.trim() : '';
  if (title) return title;
  switch (snippet.sourceType) {
    case CoworkSelectedTextSource.ArtifactMarkdown:
      return t('coworkSelectedTextArtifactMarkdownSource');
    case CoworkSelectedTextSource.ArtifactText:
      return t('coworkSelectedTextArtifactTextSource');
  }
  return undefined;
}

/** The width that the longest line of the list needs, within limits. */
export function panelWidthOf(snippets: readonly CoworkSelectedTextSnippet[]): number {
  const widths = snippets.flatMap(snippet => [getSourceLabel(snippet) ?? '', snippet.text].map(widthOf));
  return Math.min(PANEL_MAX, Math.max(PANEL_MIN, Math.max(...widths) + PANEL_FRAME));
}

/** Characters of East Asian scripts are twice as wide. */
const widthOf = (text: string) => text.slice(0, PANEL_MAX).replace(/[\u1100-\uffff]/g, '  ').length;
