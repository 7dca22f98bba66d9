import { skillService } from '@window/services/skills';
import { useEffect } from 'react';

/** Keeps the window's list of skills like that of the main process. */
export function useInstalledSkills(): void {
  useEffect(() => {
    const load = () => void skillService.loadSkills();
    load();
    const { skills, rawEvents } = window.desktopBridge;
    const cleanups = [skills.onChanged(load), rawEvents.on('bridge:reconnected', load)];
    return () => {
      for (const cleanup of cleanups) cleanup();
    };
  }, []);
}
