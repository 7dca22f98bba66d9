/** Colours, cursor moves, window titles: what a program says to a terminal and not to a reader. */
const CONTROL_SEQUENCE =
  /\u001b(?:\[[0-?]*[ -/]*[@-~]|\][^\u0007\u001b]*(?:\u0007|\u001b\\)|[@-Z\\-_]|[()*+][0-9A-Za-z])/g;
const OTHER_CONTROLS = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f]/g;

/** The text as a terminal would have left it: without control codes, each line as it was last written over. */
export function cleanTerminalText(text: string): string {
  const plain = text.includes('\u001b') ? text.replace(CONTROL_SEQUENCE, '') : text;
  const lines = plain.includes('\r') ? plain.replace(/\r+\n/g, '\n').split('\n').map(overwrite).join('\n') : plain;
  return lines.replace(OTHER_CONTROLS, '');
}

/** A carriage return goes back to the beginning; what is longer there stays visible behind what comes next. */
function overwrite(line: string): string {
  if (!line.includes('\r')) return line;
  return line.split('\r').reduce((shown, next) => next + shown.slice(next.length));
}
