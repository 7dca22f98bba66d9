import { t } from '@window/services/i18n';
import { PageMark } from './prepareDocument';

/** Drawings of other office programs are in formats that no browser shows. Their places say so, and keep their size. */
export function nameMissingPictures(container: HTMLElement): void {
  for (const image of container.querySelectorAll('img')) {
    if (!image.complete || image.naturalWidth > 0) continue;
    const place = image.ownerDocument.createElement('span');
    place.style.cssText = image.style.cssText;
    place.className = PageMark.MissingPicture;
    place.textContent = t('artifactDocumentPictureMissing');
    URL.revokeObjectURL(image.src);
    image.replaceWith(place);
  }
}
