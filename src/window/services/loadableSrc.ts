import { useEffect, useState } from 'react';
import { isInBrowser } from './capabilities';
import { pathOfLocalFileSrc } from './localFileSrc';

const mustBeRead = (address: string) => address.startsWith('localfile:') && isInBrowser();

/** Where the page can load a picture or film from. A browser can't load local files, so it gets their content. */
export async function toLoadableSrc(address: string): Promise<string> {
  if (!mustBeRead(address)) return address;
  const answer = await window.desktopBridge.dialog.readFileAsDataUrl(pathOfLocalFileSrc(address));
  // The element then says that it can't load the file.
  return answer.success ? answer.dataUrl : address;
}

/** Returns nothing while the file is being read. */
export function useLoadableSrc(address: string | undefined): string | undefined {
  const [read, setRead] = useState<{ address: string; src: string }>();
  const isLoadable = !address || !mustBeRead(address);
  useEffect(() => {
    if (isLoadable) return;
    let isCurrent = true;
    toLoadableSrc(address)
      .catch(() => address)
      .then(src => isCurrent && setRead({ address, src }));
    return () => {
      isCurrent = false;
    };
  }, [address, isLoadable]);
  if (isLoadable) return address;
  return read?.address === address ? read.src : undefined;
}
