import type { NumberingLevel, ParsedElement } from './parsedDocument';

/** The signs of fonts that few machines have, by the lower half of their codes. */
const SYMBOL_FONTS: Record<string, Record<number, string>> = {
  symbol: {
    ...{ 183: '•', 168: '♦', 174: '→', 172: '←', 173: '↑', 175: '↓', 222: '⇒', 220: '⇐', 176: '°' },
    ...{ 177: '±', 180: '×', 184: '÷', 185: '≠', 187: '≈', 163: '≤', 179: '≥', 165: '∞', 214: '√' },
    ...{ 210: '®', 211: '©', 212: '™', 45: '−', 109: 'μ', 112: 'π', 97: 'α', 98: 'β', 68: 'Δ' },
  },
  wingdings: {
    ...{ 108: '●', 109: '❍', 110: '■', 111: '□', 113: '❑', 114: '❒', 115: '⬧', 116: '⧫', 117: '◆' },
    ...{ 118: '❖', 119: '⬥', 158: '·', 159: '•', 167: '▪', 168: '◻', 161: '○', 164: '◉', 178: '✧' },
    ...{ 216: '➢', 224: '→', 223: '←', 232: '➔', 240: '⇨', 239: '⇦', 251: '✗', 252: '✓', 253: '☒' },
    ...{ 254: '☑', 70: '☞', 74: '☺', 40: '☎', 42: '✉', 54: '⌛', 171: '★', 170: '✦', 33: '✏' },
  },
};
SYMBOL_FONTS['wingdings 2'] = { 80: '✓', 79: '✗', 82: '☑', 81: '☒', 163: '□', 151: '●', 152: '●' };

/** Bullets that are at least none of an empty box. */
const UNKNOWN_BULLET = '•';

const signsOf = (font = '') => SYMBOL_FONTS[font.replace(/["']/g, '').split(',')[0]!.trim().toLowerCase()];

/** Programs write such codes into a part of Unicode that has no signs, or as they are. */
const codeOf = (char: number) => (char >= 0xf000 && char <= 0xf0ff ? char - 0xf000 : char);

export function replaceBullets(levels: readonly NumberingLevel[]): void {
  for (const level of levels) {
    const signs = signsOf(level.rStyle['font-family']);
    const text = level.levelText ?? '';
    if (!signs && !/[\uf000-\uf0ff]/.test(text)) continue;
    level.levelText = [...text].map(char => signs?.[codeOf(char.charCodeAt(0))] ?? UNKNOWN_BULLET).join('');
    delete level.rStyle['font-family'];
  }
}

/** A single sign within the text. */
export function toUnicodeSymbol({ font, char = 0 }: ParsedElement): string | undefined {
  return signsOf(font)?.[codeOf(char)];
}
