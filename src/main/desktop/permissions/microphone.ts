import type { Main } from '@main/app/types';

/** Lets the main window's own page record sound for voice input. Nothing else may, and nobody gets the camera. */
export function registerVoiceInputPermissionHandler({ shell, mainWindow }: Pick<Main, 'shell' | 'mainWindow'>): void {
  shell.microphone.decide((page, mediaTypes) => {
    if (!mediaTypes.includes('audio')) return false;
    if (page === mainWindow.current?.page) return true;
    console.warn(`[VoiceInput] blocked microphone permission request from ${page.url || 'unknown origin'}`);
    return false;
  });
}
