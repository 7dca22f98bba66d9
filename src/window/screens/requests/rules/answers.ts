import type { PermissionQuestion } from './questions';

/** Question text to answer text, as the agent gets it. Two questions with one text share an answer. */
export type Answers = Record<string, string>;

/** Between the labels of an answer that holds several. */
const SEPARATOR = '|||';

export const readMembers = (answer = ''): string[] =>
  answer
    .split(SEPARATOR)
    .map(member => member.trim())
    .filter(Boolean);

export const joinMembers = (members: string[]): string => members.join(SEPARATOR);

/** In the order in which the labels were chosen. */
export function toggleMember(answer: string | undefined, label: string): string {
  const members = readMembers(answer);
  const others = members.filter(member => member !== label.trim());
  return joinMembers(others.length < members.length ? others : [...members, label]);
}

export const isChosen = ({ question, multiSelect }: PermissionQuestion, label: string, answers: Answers): boolean =>
  multiSelect ? readMembers(answers[question]).includes(label.trim()) : answers[question] === label;

export const isAnswered = ({ question }: PermissionQuestion, answers: Answers): boolean => !!answers[question]?.trim();
