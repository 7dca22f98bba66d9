import { trimmedText } from '@shared/cowork/text';
import { recordsOf } from '@shared/json';
import { readPositiveNumber } from '@window/services/auth/profileSummary';

/** A picture that leads to a page of the maker. */
export interface ClientBanner {
  imageUrl: string;
  aspectRatio: number;
  linkUrl: string;
  activityDescription: string;
}

const USUAL_ASPECT_RATIO = 16 / 5;

/** Reads the account service's answer. Banners without a picture are passed over. */
export const readBanners = (data: unknown): ClientBanner[] =>
  recordsOf(data).flatMap(({ imageUrl, imageWidth, imageHeight, linkUrl, activityDescription }) => {
    const url = trimmedText(imageUrl);
    if (!url) return [];
    const [width, height] = [readPositiveNumber(imageWidth), readPositiveNumber(imageHeight)];
    return {
      imageUrl: url,
      aspectRatio: width && height ? width / height : USUAL_ASPECT_RATIO,
      linkUrl: trimmedText(linkUrl),
      activityDescription: trimmedText(activityDescription),
    };
  });

/** Other banners have another key, so they show up again. */
export function getSidebarBannerStorageKey(banners: ClientBanner[]): string {
  const text = banners.map(({ imageUrl, linkUrl }) => `${imageUrl} ${linkUrl}`).join('\n');
  let hash = 0;
  for (const letter of text) hash = (Math.imul(hash, 31) + letter.codePointAt(0)!) | 0;
  return `crubel-banners.${(hash >>> 0).toString(36)}`;
}
