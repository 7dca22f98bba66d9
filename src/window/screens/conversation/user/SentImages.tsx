import type { CoworkMessageMetadata } from '@shared/cowork/records';

/** The pictures that a message was sent with, as small as they were kept. */
export function SentImages({ metadata }: { metadata: CoworkMessageMetadata }) {
  const { imageAttachmentPreviews: previews, imageAttachments: originals } = metadata;
  const images = [previews, originals].find(list => Array.isArray(list) && list.length > 0);
  if (!images) return null;
  return (
    <div className="mb-2 flex max-w-[85%] flex-wrap justify-end gap-2">
      {images.map(({ name, mimeType, base64Data }, index) => (
        <img
          // biome-ignore lint/suspicious/noArrayIndexKey: a sent message keeps its images
          key={index}
          src={`data:${mimeType};base64,${base64Data}`}
          alt={name}
          title={name}
          className="max-h-40 max-w-60 rounded-lg border object-contain"
        />
      ))}
    </div>
  );
}
