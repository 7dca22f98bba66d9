/*
 * Draws an image once its address has been made loadable, and an icon with the description after
 * loading has failed. The failure is remembered as long as the component lives, so a caller has to
 * pass a new `key` for a new address to be tried.
 */
import { useLoadableSrc } from '@window/services/loadableSrc';
import { ImageOff } from 'lucide-react';
import { useState } from 'react';

export type ImageClickHandler = (image: { src: string; alt?: string }) => void;

interface PictureProps {
  src?: string;
  alt: string;
  className: string;
  onClick?: ImageClickHandler;
}

/** A picture within a text; its description where there is none to be had. */
export function Picture({ src: address, alt, className, onClick }: PictureProps) {
  const src = useLoadableSrc(address);
  const [isMissing, setMissing] = useState(false);
  if (isMissing) {
    return (
      <span title={address} className="text-text-muted">
        <ImageOff aria-hidden="true" className="mr-1 inline size-[1em] align-[-0.1em]" />
        {alt}
      </span>
    );
  }
  const look = `${className} max-h-96 max-w-full rounded-lg object-contain`;
  const onError = () => setMissing(true);
  // Without a source there is nothing to hand to the click handler, so the image is then drawn
  // without a button.
  if (!onClick || !src) return <img src={src} alt={alt} className={look} onError={onError} />;
  return (
    <button type="button" className="contents" onClick={() => onClick({ src, alt: alt || undefined })}>
      <img
        src={src}
        alt={alt}
        className={`${look} cursor-pointer transition-opacity hover:opacity-85`}
        onError={onError}
      />
    </button>
  );
}
