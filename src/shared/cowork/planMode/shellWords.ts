/**
 * What the shell puts other words in place of: `$X-delete` is an option where X is empty, `$_` whatever stood last.
 * Only the two directories are sure to hold a path.
 */
const EXPANSION = /^\$(?!(?:HOME|PWD)\b|\{(?:HOME|PWD)\})[\w{@*#?!$-]/;
/** Outside quotes also `$'\x2d'` and `{-o,x}`. */
const UNQUOTED_EXPANSION = /^(?:\$['"[]|\{[^\s}]*(?:,|\.\.))/;

/**
 * The words that a shell hands to the program, quotes and backslashes resolved. Nothing when an expansion could turn
 * one into another.
 */
export function readShellWords(command: string): string[] | undefined {
  const words: string[] = [];
  let word: string | undefined;
  let quote = '';
  for (let index = 0; index < command.length; index += 1) {
    const char = command[index]!;
    if (quote !== "'" && '${'.includes(char)) {
      const rest = command.slice(index, index + 200);
      if (EXPANSION.test(rest) || (!quote && UNQUOTED_EXPANSION.test(rest))) return undefined;
    }
    if (char === '\\' && quote !== "'") {
      index += 1;
      if (command[index] !== '\n') word = (word ?? '') + (command[index] ?? '');
    } else if (char === quote) {
      quote = '';
    } else if (quote) {
      word += char;
    } else if (/\s/.test(char)) {
      if (word !== undefined) words.push(word);
      word = undefined;
    } else if (char === '"' || char === "'") {
      quote = char;
      word ??= '';
    } else {
      word = (word ?? '') + char;
    }
  }
  return word === undefined ? words : [...words, word];
}
