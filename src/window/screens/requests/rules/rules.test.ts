/*
 * Checks the rules behind the request dialogs as plain functions, without a window: reading the
 * questions, rating danger, choosing the button to stress, joining labels, stepping through the
 * wizard and the one-line preview. ask and run build requests as the model could send them,
 * question builds one that has been read already.
 */
import type { CoworkPermissionRequest } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import { type Answers, isChosen, toggleMember } from './answers';
import { isConfirmation, resolveConfirmModeButtons } from './confirmMode';
import { assessDanger, detectDangerLevelFromCommand } from './danger';
import { getPermissionPreviewText } from './previewText';
import { asksSeveralQuestions, type PermissionQuestion, readQuestions } from './questions';
import { collectAnswers, FIRST_STEP, isStepDone, selectOption, skipStep, typeOther } from './wizard';

const ask = (...questions: unknown[]): CoworkPermissionRequest => ({
  requestId: '1',
  toolName: 'AskUserQuestion',
  toolInput: { questions },
});
const run = (toolInput: Record<string, unknown>) => ({ toolName: 'Bash', toolInput });
const question = (text: string, labels: string[], multiSelect = false): PermissionQuestion => ({
  question: text,
  options: labels.map(label => ({ label })),
  multiSelect,
});

test('of what the model asks, only whole questions are shown', () => {
  const request = ask(
    {
      question: 'One?',
      header: 3,
      multiSelect: 'yes',
      options: [{ label: 'A', description: 'first' }, { label: 4 }, 'B'],
    },
    { question: 'Without options?', options: [{}] },
    { options: [{ label: 'A' }] },
    null,
  );
  // toEqual passes over undefined properties, so the header 3, which is read as undefined, need
  // not appear. Of the options only A is a record with a text label.
  expect(readQuestions(request)).toEqual([
    { question: 'One?', multiSelect: true, options: [{ label: 'A', description: 'first' }] },
  ]);
  // The raw list counts: four entries, though just one can be read.
  expect(asksSeveralQuestions(request)).toBe(true);
  expect(asksSeveralQuestions(ask({ question: 'One?' }))).toBe(false);
  expect(readQuestions({ toolName: 'AskUserQuestion', toolInput: 'none' as never })).toEqual([]);
});

// Word boundaries decide several rows: dd in git add and del in DELETE are parts of longer words
// and do not count, while mkfs.ext4 and --force-with-lease match because a dot or hyphen ends the
// word.
test.each([
  ['rm -rf build', 'destructive'],
  ['sudo rm -R /tmp/x', 'destructive'],
  ['rm notes.txt', 'caution'],
  ['rm -f -r dir', 'caution'],
  ['git push origin main', 'caution'],
  ['git push origin main --force-with-lease', 'destructive'],
  ['git push -f', 'caution'],
  ['echo dd', 'destructive'],
  ['mkfs.ext4 /dev/sdb1', 'destructive'],
  ['git add .', 'safe'],
  ['curl -X DELETE http://localhost', 'safe'],
  ['ls /tmp/trash', 'caution'],
  ['sudo ls', 'caution'],
])('%s is %s', (command, level) => {
  expect(detectDangerLevelFromCommand(command)).toBe(level);
});

test('the main process knows the danger best, the window is asked when it says nothing', () => {
  const reasonKey = 'dangerReasonRecursiveDelete';
  expect(assessDanger(run({ command: 'ls', dangerLevel: 'destructive', dangerReason: 'recursive-delete' }))).toEqual({
    level: 'destructive',
    reasonKey,
  });
  // high is no known level, so the command decides; toString is no reason of the map, so no key is
  // given.
  expect(assessDanger(run({ command: 'rm a', dangerLevel: 'high', dangerReason: 'toString' }))).toEqual({
    level: 'caution',
  });
  const deletion = question('Delete the old logs?', ['No', 'Yes']);
  expect(assessDanger(ask(), deletion)).toEqual({ level: 'caution', reasonKey: 'dangerReasonFileDelete' });
  expect(assessDanger(ask())).toEqual({ level: 'safe' });
  const push = { command: 'git push', dangerLevel: 'caution', dangerReason: 'git-push' };
  // With a command the question's wording no longer matters, else the reason would be that of a
  // file deletion.
  expect(assessDanger({ toolName: 'AskUserQuestion', toolInput: push }, deletion)).toEqual({
    level: 'caution',
    reasonKey: 'dangerReasonGitPush',
  });
  expect(assessDanger({ toolName: 'deploy', toolInput: { command: 'rm -rf /' } })).toEqual({ level: 'safe' });
});

// Cancel and No give way because they refuse, Keep because Allow agrees; where neither label says
// anything, the first stands out.
test.each([
  ['Cancel', 'Delete', 'Delete'],
  ['No', 'Yes', 'Yes'],
  ['Yes', 'No', 'Yes'],
  ['Option A', 'Option B', 'Option A'],
  ['Keep', 'Allow', 'Allow'],
  ['不同意', '同意', '同意'],
])('of "%s" and "%s", "%s" stands out', (first, second, primary) => {
  expect(resolveConfirmModeButtons(question('?', [first, second])).primary.label).toBe(primary);
});

test('two buttons answer one question with one of two options, and no other', () => {
  const both = question('?', ['A', 'B']);
  expect(isConfirmation([both])).toBe(true);
  const others = [
    [],
    [both, both],
    [question('?', ['A'])],
    [question('?', ['A', 'B', 'C'])],
    [question('?', ['A', 'B'], true)],
  ];
  expect(others.map(isConfirmation)).toEqual(others.map(() => false));
  expect(() => resolveConfirmModeButtons(question('?', ['A']))).toThrow('Confirm mode requires exactly two options.');
});

test('labels are joined in the order in which they were chosen', () => {
  const answers: Answers = { '?': toggleMember(toggleMember('', 'B'), 'A') };
  expect(answers['?']).toBe('B|||A');
  expect(isChosen(question('?', ['A'], true), 'A', answers)).toBe(true);
  expect(toggleMember(answers['?'], 'B')).toBe('A');
  expect(toggleMember('A', 'A')).toBe('');
  // The label is stored with its spaces but compared trimmed, so the second toggle finds and
  // removes it.
  expect(toggleMember(toggleMember('A', ' B '), ' B ')).toBe('A');
});

test('the wizard keeps choices, typed answers and skipped steps apart', () => {
  const questions = [
    question('One?', ['A', 'B']),
    question('Several?', ['A', 'B'], true),
    question('Last?', ['A', 'B']),
  ];
  const [one, several, last] = questions as [PermissionQuestion, PermissionQuestion, PermissionQuestion];
  const isDone = (state: typeof FIRST_STEP) => questions.map((each, step) => isStepDone(state, each, step));

  // In a single choice the typed text takes the place of A, and its outer spaces go.
  let state = typeOther(selectOption(FIRST_STEP, one, 'A'), one, ' mine ');
  expect(collectAnswers(state, questions)).toEqual({ 'One?': 'mine' });
  state = { ...state, step: 1 };
  // With several answers allowed, the typed text joins the chosen label.
  state = typeOther(selectOption(state, several, 'A'), several, ' extra ');
  expect(collectAnswers(state, questions)).toEqual({ 'One?': 'mine', 'Several?': 'A|||extra' });
  expect(isDone(state)).toEqual([true, true, false]);

  // Skipping drops the answer given at step 1 and counts as done. On the last step of three the
  // number stays at 2.
  state = skipStep(state, several, 3);
  expect(state.step).toBe(2);
  state = skipStep(state, last, 3);
  expect(state.step).toBe(2);
  expect(isDone(state)).toEqual([true, true, true]);
  expect(collectAnswers(state, questions)).toEqual({ 'One?': 'mine' });
  // A choice takes back the skip of its own step, 1, and leaves that of step 2.
  expect(selectOption({ ...state, step: 1 }, several, 'B').skipped).toEqual({ 2: true });
  // Taking back the last label removes the entry rather than leaving an empty text.
  expect(selectOption(selectOption(FIRST_STEP, several, 'B'), several, 'B').answers).toEqual({});
});

test('a request is told in one line: its question, its command, else its input', () => {
  const cyclic: Record<string, unknown> = {};
  cyclic.self = cyclic;
  // The empty list is passed over as no record, and the cyclic input makes JSON.stringify throw,
  // which leaves the tool name.
  const requests = [ask([], { question: 'Which?' }), run({ command: ' ls ' }), run({ path: 'a' }), run(cyclic)];
  expect(requests.map(getPermissionPreviewText)).toEqual(['Which?', 'ls', '{"path":"a"}', 'Bash']);
});
