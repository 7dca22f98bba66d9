import { PNG } from 'pngjs';

/** Width, height and ARGB values, as panels take pictures. */
export type Pixels = [width: number, height: number, argb: Buffer];

/** Reduces a square picture to about the size in which panels show it. */
export function readPixels(png: Buffer, wantedSize = 48): Pixels {
  const picture = PNG.sync.read(png);
  const step = Math.max(1, Math.floor(picture.width / wantedSize));
  const size = Math.floor(picture.width / step);
  const argb = Buffer.alloc(size * size * 4);
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) argb.set(averageOf(picture, x * step, y * step, step), (y * size + x) * 4);
  }
  return [size, size, argb];
}

/** Transparent pixels have no colour that counts. */
function averageOf({ data, width }: PNG, left: number, top: number, step: number): number[] {
  const sum = [0, 0, 0];
  let alphas = 0;
  for (let y = top; y < top + step; y++) {
    for (let x = left; x < left + step; x++) {
      const pixel = (y * width + x) * 4;
      const alpha = data[pixel + 3]!;
      alphas += alpha;
      for (let i = 0; i < 3; i++) sum[i]! += data[pixel + i]! * alpha;
    }
  }
  return [alphas / step ** 2, ...sum.map(colour => (alphas ? colour / alphas : 0))].map(Math.round);
}
