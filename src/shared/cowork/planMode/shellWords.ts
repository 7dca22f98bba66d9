/** `${A:--delete}`, and outside quotes `$'\x2d'` and `{-o,x}`: the shell makes other words of them than are written. */
const EXPANSION = /^\$\{(?!\w+\})/;
const UNQUOTED_EXPANSION = /^(?:\$\{(?!\w+\})|\$['"[]|\{[^\s}]*(?:,|\.\.))/;

/**
 * The words that a shell hands to the program, quotes and backslashes resolved. Nothing when an expansion could turn
 * one into another; a plain variable stays as it is written.
 */
export function readShellWords(command: string): string[] | undefined {
  const words: string[] = [];
  let word: string | undefined;
  let quote = '';
  for (let index = 0; index < command.length; index += 1) {
    const char = command[index]!;
    if (quote !== "'" && '${'.includes(char)) {
      if ((quote ? EXPANSION : UNQUOTED_EXPANSION).test(command.slice(index, index + 200))) return undefined;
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
