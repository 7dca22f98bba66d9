import { useState } from 'react';
import { MemoryEntries } from './MemoryEntries';
import { MemorySettings } from './MemorySettings';
import { MemoryText } from './MemoryText';

/** What the agents know of the user. Notes are stored at once, the switches below them with the settings. */
export function MemoryPage() {
  const [isText, setIsText] = useState(false);
  return (
    <div className="flex flex-col gap-4 py-2">
      {isText ? <MemoryText onClose={() => setIsText(false)} /> : <MemoryEntries onEditText={() => setIsText(true)} />}
      <MemorySettings />
    </div>
  );
}
