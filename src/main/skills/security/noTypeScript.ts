/** Takes the place of a parser that the analyser loads and that is never used here. */
export class TsSourceParser {
  static readonly FileExtensions = new Set<string>();

  parse(): never {
    throw new Error('TypeScript is not analysed.');
  }
}
