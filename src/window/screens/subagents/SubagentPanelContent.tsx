/*
 * Shows one of three things: the conversation of the selected helper, a line of text when there
 * are no helpers, or the list divided by state. It holds no state of its own. A press on a row
 * goes up through `onSelectSubagent`, and the view changes when the parent passes the helper back
 * as `selectedSubagent`.
 */
import type { SubagentRun } from '@shared/cowork/subagents';
import { t } from '@window/services/i18n';
import { formatDuration } from './duration';
import { SubagentDetailContent } from './SubagentDetailContent';
import { SubagentStatusDot } from './SubagentStatusDot';
import { SubagentSummary } from './SubagentSummary';

interface SubagentPanelContentProps {
  subagents: readonly SubagentRun[];
  loading?: boolean;
  selectedSubagent?: SubagentRun;
  onBackToList(): void;
  onSelectSubagent(subagent: SubagentRun): void;
}

/**
 * The order here is the order on screen. A helper whose status has no entry would appear in no
 * section.
 */
const SECTIONS = [
  { status: 'running', title: 'subagentPanelRunning' },
  { status: 'done', title: 'subagentPanelCompleted' },
  { status: 'error', title: 'subagentPanelFailed' },
] as const;

export function SubagentPanelContent(props: SubagentPanelContentProps) {
  const { subagents, loading = false, selectedSubagent, onBackToList, onSelectSubagent } = props;
  if (selectedSubagent) {
    // The key gives each helper a fresh view, so that the messages, loading state and scroll
    // position of one do not carry over to another.
    return <SubagentDetailContent key={selectedSubagent.id} subagent={selectedSubagent} onBack={onBackToList} />;
  }
  // `loading` matters just for an empty list. A reload with helpers present leaves them on screen.
  if (subagents.length === 0) {
    return (
      <p className="flex h-full items-center justify-center px-6 text-center text-text-muted">
        {t(loading ? 'loading' : 'subagentPanelEmpty')}
      </p>
    );
  }
  return (
    <div className="h-full overflow-y-auto px-3 pb-3">
      {SECTIONS.map(({ status, title }) => {
        const ofSection = subagents.filter(subagent => subagent.status === status);
        // A section without helpers loses its heading too.
        if (ofSection.length === 0) return null;
        return (
          <section key={status}>
            <h3 className="sticky top-0 z-10 bg-background px-2 pt-3 pb-1 text-small text-text-muted">{t(title)}</h3>
            {ofSection.map(subagent => (
              <SubagentPanelRow key={subagent.id} subagent={subagent} onSelectSubagent={onSelectSubagent} />
            ))}
          </section>
        );
      })}
    </div>
  );
}

interface SubagentPanelRowProps {
  subagent: SubagentRun;
  onSelectSubagent(subagent: SubagentRun): void;
}

/**
 * A running helper shows a word in place of a time. For the others the time runs from start to
 * end, so 0 to 60,000 ms gives "1m"; if the end is missing, it counts up to the moment of
 * rendering.
 */
function SubagentPanelRow({ subagent, onSelectSubagent }: SubagentPanelRowProps) {
  const { status, createdAt, endedAt } = subagent;
  return (
    <button
      type="button"
      onClick={() => onSelectSubagent(subagent)}
      className="flex w-full items-center gap-3 rounded-lg p-2 text-left transition-colors hover:bg-surface-hover"
    >
      <SubagentSummary subagent={subagent}>
        <SubagentStatusDot status={status} />
      </SubagentSummary>
      <span className="shrink-0 text-small text-text-muted">
        {status === 'running' ? t('subagentWorking') : formatDuration(createdAt, endedAt ?? Date.now())}
      </span>
    </button>
  );
}
