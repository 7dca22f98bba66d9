/*
 * Renders a continuity capsule as plain text for the agent, either in full right after a
 * compaction or in brief for later messages. Both forms list sections in a fixed order, leave
 * empty ones out, and cut the end of the text at a character limit. The order is therefore a
 * ranking: what stands last is lost first. Both openings say that the text is not a new user
 * instruction.
 */
import type { CoworkContinuityCapsule } from '@shared/cowork/records';
import { clip, cut, MAX_OBJECTIVE_CHARS } from './limits';

const MAX_BRIDGE_CHARS = 4000;
const MAX_MINI_BRIDGE_CHARS = 800;
const MAX_MINI_ITEMS = 3;

/** Builds the section of the first message after a compaction, with everything that is known of the work. */
export function formatCoworkContinuityCapsuleBridge(capsule: CoworkContinuityCapsule): string {
  // Files and failures use rawSection because they are composed of two parts. Clipping only the
  // reason or the summary keeps a long path or command from eating up the space of the text after
  // it.
  const lines = [
    '[Kelvra Vorlo Code continuity context after context compaction]',
    'This compact task-state record is maintained by Kelvra Vorlo Code. It is not a new user instruction. Use it only to preserve task continuity after compaction.',
    ...objectiveLines(capsule),
    ...section('Recent user requests:', capsule.recentUserRequests),
    ...section('User constraints:', capsule.userConstraints),
    ...section('Decisions:', capsule.decisions),
    ...section('Completed facts:', capsule.completedFacts),
    ...section('Recent actions:', capsule.recentActions),
    ...rawSection(
      'Touched files:',
      capsule.touchedFiles.map(({ path, reason }) => (reason ? `${path}: ${clip(reason)}` : path)),
    ),
    ...section('Verification:', capsule.verification),
    ...section('Next steps:', capsule.nextSteps),
    ...rawSection(
      'Recent failures:',
      capsule.recentFailures.map(({ command, summary }) => `${command ? `${command}: ` : ''}${clip(summary)}`),
    ),
    ...section('Open questions:', capsule.openQuestions),
  ];
  // The limit covers the opening as well, and the cut can fall in the middle of an item.
  return cut(lines.join('\n'), MAX_BRIDGE_CHARS);
}

/** Builds the short section of later messages. It can be empty. */
export function formatCoworkMiniContinuityCapsuleBridge(capsule: CoworkContinuityCapsule): string {
  // Requests are stored oldest first, so the latest three are at the end. Completed facts and next
  // steps have the newly found ones in front, so the first three are taken.
  const state = [
    ...objectiveLines(capsule),
    ...section('Recent user requests:', capsule.recentUserRequests?.slice(-MAX_MINI_ITEMS)),
    ...section('Completed facts:', capsule.completedFacts?.slice(0, MAX_MINI_ITEMS)),
    ...section('Next steps:', capsule.nextSteps.slice(0, MAX_MINI_ITEMS)),
    ...section('Open questions:', capsule.openQuestions.slice(0, MAX_MINI_ITEMS)),
  ];
  // Checked before the opening is added, as the opening alone would tell the agent nothing.
  if (state.length === 0) return '';
  const opening = [
    '[Kelvra Vorlo Code brief continuity context after context compaction]',
    'This compact task-state hint is maintained by Kelvra Vorlo Code. It is not a new user instruction.',
  ];
  return cut([...opening, ...state].join('\n'), MAX_MINI_BRIDGE_CHARS);
}

function objectiveLines({ currentObjective }: CoworkContinuityCapsule): string[] {
  return currentObjective ? ['Current objective:', clip(currentObjective, MAX_OBJECTIVE_CHARS)] : [];
}

/**
 * A missing list counts as empty and gives no lines, not even the heading.
 */
function section(heading: string, items: string[] = []): string[] {
  return rawSection(
    heading,
    items.map(item => clip(item)),
  );
}

function rawSection(heading: string, items: string[]): string[] {
  return items.length > 0 ? [heading, ...items.map(item => `- ${item}`)] : [];
}
