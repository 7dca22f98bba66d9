import type { BrowserAnnotationGuestLabels, BrowserAnnotationLabel } from '@shared/cowork/browserAnnotations';

/** For labels that the window did not send. */
const FALLBACKS: Partial<BrowserAnnotationGuestLabels> = {
  complexText: 'Nested text cannot be edited directly',
  horizontal: 'Horizontal',
  vertical: 'Vertical',
  horizontalReverse: 'Horizontal reverse',
  verticalReverse: 'Vertical reverse',
  start: 'Start',
  center: 'Center',
  end: 'End',
  spaceBetween: 'Space between',
  spaceAround: 'Space around',
  spaceEvenly: 'Space evenly',
  stretch: 'Stretch',
};

export type Labels = (label: BrowserAnnotationLabel) => string;

export const labelsOf =
  (labels: Partial<BrowserAnnotationGuestLabels> = {}): Labels =>
  label =>
    labels[label] || FALLBACKS[label] || label;
