const LABELS = [
  'Summary',
  'Implementation [Aa]pproach',
  'Key [Cc]hanges',
  'Validation',
  'Assumptions (?:or|and) [Qq]uestions',
  '摘要|概述|总结',
  '实施方案|实现方案|实现思路',
  '关键改动|关键变更|主要改动',
  '验证(?:方式|方法)?',
  '假设(?:或|与|和)问题',
].join('|');

const MARKS = String.raw`(?<marks>#{1,6})\s+`;
const COLON = String.raw`\s*[:：]`;
/** Must be the whole heading: "Summary of the change" is not the section "Summary". */
const BODY = String.raw`(?:${COLON}\s*|\s+(?=[A-Z\u4e00-\u9fff]))(?<body>\S.*)`;

/** How agents write the label of a section: as a heading, in bold, before a colon, or within a sentence. */
const PLAN_SECTION_LABEL_PATTERNS = [
  `${MARKS}(?<label>${LABELS})(?:${COLON})?`,
  String.raw`\*\*(?<label>${LABELS})(?:${COLON})?\*\*(?:${COLON})?`,
  `${MARKS}(?<label>${LABELS})${BODY}`,
  String.raw`\*\*(?<label>${LABELS})(?:${COLON})?\*\*(?:${COLON})?\s*(?<body>\S.*)`,
  String.raw`(?<label>${LABELS})${COLON}\s*(?<body>\S.*)?`,
  String.raw`(?<label>${LABELS})为\s*(?<body>\S.*)`,
].map(form => new RegExp(`^\\s{0,3}${form}\\s*$`));

const FENCE_PATTERN = /^\s*(?:```|~~~)/;
const INLINE_LABEL = new RegExp(String.raw`(?:#{1,6}\s+|\*\*)?(?:${LABELS})(?:\*\*)?${COLON}`, 'g');

export interface PlanSectionMatch {
  headingMarker?: string;
  label: string;
  /** What follows the label on its line. */
  body?: string;
}

export function readPlanSectionMatch(line: string): PlanSectionMatch | null {
  for (const pattern of PLAN_SECTION_LABEL_PATTERNS) {
    const { marks, label, body } = pattern.exec(line)?.groups ?? {};
    if (label) return { headingMarker: marks, label, body };
  }
  return null;
}

/** Makes headings of the plan's section labels, however they were written. Code stays as it is. */
export function normalizeProposedPlanMarkdownWithFlag(text: string): { text: string; didNormalize: boolean } {
  let isInFence = false;
  let didNormalize = false;
  const lines = text.split('\n').flatMap(line => {
    if (FENCE_PATTERN.test(line)) isInFence = !isInFence;
    else if (!isInFence) return splitInlinePlanSectionLabels(line).flatMap(toHeading);
    return [line];
  });
  return { text: lines.join('\n'), didNormalize };

  function toHeading(segment: string): string[] {
    const match = readPlanSectionMatch(segment);
    if (!match) return [segment];
    didNormalize = true;
    const heading = `${match.headingMarker ?? '##'} ${match.label}`;
    return match.body ? [heading, '', match.body] : [heading];
  }
}

function splitInlinePlanSectionLabels(line: string): string[] {
  const starts = [...line.matchAll(INLINE_LABEL)].map(({ index }) => index);
  if (starts.length < 2) return [line];
  return [0, ...starts.filter(start => start > 0)]
    .map((start, index, all) => line.slice(start, all[index + 1]).trim())
    .filter(Boolean);
}
