/*
 * Draws a list of artifacts that can be searched, grouped by kind. Removing duplicates and sorting
 * happen only when the artifacts change, while the search filters the sorted list at each render.
 * The search text is the component's own state; the selection belongs to the caller, who gets the
 * clicked artifact through onSelect. Arrow keys are caught on the outer element and move the focus
 * itself, so no state tracks the focused row. KINDS sets both the order of the groups and their
 * headings.
 */
import { type Artifact, ArtifactTypeValue, dedupeArtifactsForDisplay } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { classNames, FileTypeIcon, TextInput } from '@window/widgets';
import { Globe } from 'lucide-react';
import { type KeyboardEvent, useMemo, useState } from 'react';

/** The kinds in the order of the list, with the headings of their groups. */
const KINDS: [ArtifactTypeValue, TextKey][] = [
  [ArtifactTypeValue.Document, 'artifactDocument'],
  [ArtifactTypeValue.Markdown, 'artifactMarkdown'],
  [ArtifactTypeValue.Html, 'artifactHtml'],
  [ArtifactTypeValue.LocalService, 'artifactLocalService'],
  [ArtifactTypeValue.Image, 'artifactImage'],
  [ArtifactTypeValue.Svg, 'artifactSvg'],
  [ArtifactTypeValue.Video, 'artifactVideo'],
  [ArtifactTypeValue.Mermaid, 'artifactMermaid'],
  [ArtifactTypeValue.Code, 'artifactCode'],
  [ArtifactTypeValue.Text, 'artifactText'],
];

/**
 * A kind that KINDS lacks gives -1, which sorts before all others and has no heading to look up. A
 * new kind therefore needs an entry there.
 */
const placeOf = ({ type }: Artifact) => KINDS.findIndex(([kind]) => kind === type);
/**
 * Sorting, searching and the row's label share this name, so a file is found by what is seen. An
 * empty file name falls back to the title too.
 */
const nameOf = ({ fileName, title }: Artifact) => fileName || title;

interface FileDirectoryViewProps {
  artifacts: readonly Artifact[];
  selectedId: string | null;
  onSelect(artifact: Artifact): void;
  /** Names only, for a narrow column. */
  compact?: boolean;
}

/** What the agent made, by kind and name, with a search. */
export function FileDirectoryView({ artifacts, selectedId, onSelect, compact = false }: FileDirectoryViewProps) {
  const [search, setSearch] = useState('');
  const listed = useMemo(() => {
    // The names are put into lower case once here, not in each comparison. As map makes a new
    // array, the sort below can't reorder the list that the caller owns.
    const named = dedupeArtifactsForDisplay(artifacts).map(artifact => ({
      artifact,
      name: nameOf(artifact).toLowerCase(),
    }));
    // A collator sorts by the rules of a language, not by character codes. One serves the whole
    // sort.
    const { compare } = new Intl.Collator();
    // The kind decides, and only a difference of 0 goes on to the names. A document (0) against a
    // Markdown file (1) gives -1 and comes first, whatever the two are called.
    return named
      .sort((a, b) => placeOf(a.artifact) - placeOf(b.artifact) || compare(a.name, b.name))
      .map(({ artifact }) => artifact);
  }, [artifacts]);
  // Without artifacts there is no search field either, while a search without a hit keeps it. This
  // return has to stay below the hooks, because React needs the same hooks in each render.
  if (listed.length === 0) return <Empty>{t('artifactEmptyFiles')}</Empty>;

  // A search of nothing but spaces is trimmed away and leaves the whole list.
  const wanted = search.trim().toLowerCase();
  // Filtering keeps the sorted order, so files of a kind stay together. The headings rely on it:
  // one is drawn where the row before has another type, and also at index 0, where there is no row
  // before.
  const found = listed.filter(artifact => nameOf(artifact).toLowerCase().includes(wanted));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the field and the buttons in it
    <div className="flex h-full flex-col" onKeyDown={moveBetweenRows}>
      <div className="shrink-0 p-3 pb-2">
        <TextInput
          type="search"
          value={search}
          placeholder={t('artifactSearchPlaceholder')}
          aria-label={t('artifactSearchPlaceholder')}
          onChange={event => setSearch(event.target.value)}
        />
      </div>
      {found.length === 0 && <Empty>{t('artifactSearchEmpty')}</Empty>}
      <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-3">
        {found.map((artifact, index) => (
          <div key={artifact.id}>
            {!compact && found[index - 1]?.type !== artifact.type && (
              <h3 className="px-2 pt-3 pb-1 text-small text-text-muted">{t(KINDS[placeOf(artifact)]![1])}</h3>
            )}
            <FileRow
              artifact={artifact}
              isSelected={artifact.id === selectedId}
              compact={compact}
              onSelect={() => onSelect(artifact)}
            />
          </div>
        ))}
      </div>
    </div>
  );
}

const Empty = ({ children }: { children: string }) => (
  <p className="px-5 py-8 text-center text-text-muted">{children}</p>
);

interface FileRowProps {
  artifact: Artifact;
  isSelected: boolean;
  compact: boolean;
  onSelect(): void;
}

/**
 * Being a real button, a row answers to Enter and Space without more code. Its data-file-row
 * attribute is what moveBetweenRows looks for, so the two must change together.
 */
function FileRow({ artifact, isSelected, compact, onSelect }: FileRowProps) {
  const { type, filePath } = artifact;
  // Cuts off the last slash or backslash and what follows: '/w/a.pdf' becomes '/w'. For '/a.pdf'
  // nothing is left, and the line with the folder is left out, as it is without a path.
  const folder = filePath?.replace(/[\\/][^\\/]*$/, '');
  return (
    <button
      type="button"
      data-file-row
      aria-current={isSelected}
      title={filePath ?? artifact.url}
      onClick={onSelect}
      className={classNames(
        'flex w-full items-center gap-2.5 rounded-lg px-2 py-1.5 text-left transition-colors hover:bg-surface-hover',
        isSelected && 'bg-surface-hover',
      )}
    >
      {type === ArtifactTypeValue.LocalService ? (
        <Globe aria-hidden="true" className="size-5 shrink-0 text-primary" />
      ) : (
        <FileTypeIcon fileName={nameOf(artifact)} className="size-5 shrink-0" />
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate">{nameOf(artifact)}</span>
        {!compact && folder && (
          // Cut at its beginning: its last folders say where the file is.
          <span dir="rtl" className="block truncate text-left text-small text-text-muted">
            <bdi>{folder}</bdi>
          </span>
        )}
      </span>
      {!compact && <span className="shrink-0 text-caption text-text-muted">{type}</span>}
    </button>
  );
}

/** The arrow keys lead from the search into the list, and through it. */
function moveBetweenRows(event: KeyboardEvent<HTMLElement>): void {
  // Other keys have no step and go on to the field or button as usual.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  // The page is asked at each key press, so the stops are the rows that the search has left, in
  // the order shown, after the field.
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, [data-file-row]')];
  // From the field (0) down leads to the first row (1). Up from the field asks for -1 and down
  // from the last row for one too many; both give undefined, and the focus stays.
  const next = stops[stops.indexOf(document.activeElement as HTMLElement) + step];
  if (!next) return;
  // Only a key that moves the focus loses its usual effect, such as scrolling the list.
  event.preventDefault();
  next.focus();
}
