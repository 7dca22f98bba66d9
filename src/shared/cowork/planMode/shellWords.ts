/**
 * Variables can turn into anything: `$X-delete` is an option if X is empty. Only HOME and PWD surely contain a path.
 */
const EXPANSION = /^\$(?!(?:HOME|PWD)\b|\{(?:HOME|PWD)\})[\w{@*#?!$-]/;
/** Without quotes, `$'\x2d'` and `{-o,x}` are expanded as well. */
const UNQUOTED_EXPANSION = /^(?:\$['"[]|\{[^\s}]*(?:,|\.\.))/;

/**
 * Returns the arguments as the program receives them, with quotes and backslashes resolved. Returns undefined if an
 * expansion could change them.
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
