/**
 * Models write formulas in several notations. Here they get those that the parser is set to: two dollars around one
 * within a line, three around one of its own. A single dollar is money or a shell variable, wherever it stands. Code
 * and web addresses are passed over. Each replacement keeps the number of lines.
 */
export function normalizeDisplayMath(text: string): string {
  if (!text.includes('$') && !text.includes('\\(') && !text.includes('\\[')) return text;
  return text.replace(NOTATION, (whole, _fence, _ticks, bracketed, parenthesised, dollars, inline) => {
    const block = bracketed ?? dollars;
    const withinLine = parenthesised ?? inline;
    if (block?.trim()) return displayMath(block);
    if (withinLine?.trim()) return `$$${withinLine.trim()}$$`;
    // A row of dollars without a formula must not pair with the next one.
    return whole.startsWith('$$') ? whole.replaceAll('$', '\\$&') : whole;
  });
}

/** The fence may follow list and quote markers. */
const FENCED_CODE = String.raw`^(?:[ \t>]|(?:[-*+]|\d+[.)])[ \t])*(\`{3,}|~{3,})[^\n]*(?:\n[^]*?(?:^[ \t>]*\1|(?![^])))?`;
/** Neither code nor formulas go on after an empty line. */
const WITHIN_PARAGRAPH = String.raw`(?:(?!\n[ \t]*\n)[^])*?`;
const CODE_SPAN = String.raw`(\`+)(?!\`)${WITHIN_PARAGRAPH}(?<!\`)\2(?!\`)`;
const WEB_ADDRESS = String.raw`https?:\/\/[^\s)]+`;
const BRACKETED = String.raw`\\\[(${WITHIN_PARAGRAPH})\\\]`;
const PARENTHESISED = String.raw`\\\(([^\n]*?)\\\)`;
const DOUBLE_DOLLARS = String.raw`\$\$(${WITHIN_PARAGRAPH})\$\$`;
const SINGLE_DOLLARS = String.raw`\$((?=\S)(?:\\.|[^$\\\n])*?(?:\\.|[^\s$\\]))\$(?!\d)`;

const NOTATION = new RegExp(
  [FENCED_CODE, CODE_SPAN, WEB_ADDRESS, BRACKETED, PARENTHESISED, DOUBLE_DOLLARS, SINGLE_DOLLARS, '\\\\.', '\\$+'].join(
    '|',
  ),
  'gm',
);

/**
 * Puts the formula on one line and adds its other line breaks after it. Otherwise the parser may read the following
 * text as math.
 */
function displayMath(formula: string): string {
  const lines = formula.split('\n');
  const isQuoted = lines.length > 1 && lines.slice(1).every(line => /^\s*>/.test(line));
  const pieces = lines.map(line => (isQuoted ? line.replace(/^[\s>]+/, '') : line).trim());
  return `$$$${pieces.join(' ').trim()}$$$${'\n'.repeat(lines.length - 1)}`;
}
