import { convertPptxToSvg } from 'pptx-glimpse';

/** The slides of a presentation as drawings. All that is known of their renderer stands in this file. */
export async function drawSlides(bytes: Uint8Array): Promise<string[]> {
  const { slides } = await convertPptxToSvg(bytes);
  // It draws nothing, without a word, of files in the strict form.
  if (slides.length === 0) throw new Error('The presentation has no slides that can be drawn.');
  return slides.map(({ svg }) => svg);
}
