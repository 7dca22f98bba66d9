/*
 * Tries the kit's picture and switches to the symbol when it fails to load.
 */
import { KitsIcon } from '@window/widgets';
import { useState } from 'react';

/** The kit's picture, or the kits' symbol where it has none. */
export function KitIcon({ icon }: { icon?: string }) {
  // Remembers the address that failed and not just the failure, so a changed address is tried
  // again.
  const [failed, setFailed] = useState<string>();
  // An address of blanks becomes empty and leads straight to the symbol.
  const address = icon?.trim();
  if (address && address !== failed) {
    return (
      <img
        src={address}
        alt=""
        draggable={false}
        onError={() => setFailed(address)}
        className="size-14 shrink-0 rounded-lg object-contain"
      />
    );
  }
  return (
    <span className="flex size-14 shrink-0 items-center justify-center rounded-lg bg-surface-hover text-text-secondary">
      <KitsIcon className="size-7" />
    </span>
  );
}
