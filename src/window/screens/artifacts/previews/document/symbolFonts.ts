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

/** The sign that a font shows for a character; nothing for fonts that show what everybody else does. */
export function toUnicodeSign(font: string, char: number): string | undefined {
  const name = font.replace(/["']/g, '').split(',')[0]!.trim().toLowerCase();
  // Programs write these codes as they are, or into a part of Unicode that has no signs.
  const isPrivate = char >= 0xf000 && char <= 0xf0ff;
  return SYMBOL_FONTS[name]?.[isPrivate ? char - 0xf000 : char];
}

/** A bullet is at least no empty box. */
export function toUnicodeBullet(font: string, text: string): string {
  const isSymbolFont = /^["']?(?:symbol|wingdings|webdings)/i.test(font);
  return [...text]
    .map(sign => {
      const char = sign.charCodeAt(0);
      return toUnicodeSign(font, char) ?? (isSymbolFont || (char >= 0xf000 && char <= 0xf0ff) ? '•' : sign);
    })
    .join('');
}
