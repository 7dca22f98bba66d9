/** The browser refuses microphone and camera to every page, so ours asks the program first. */
export function askBeforeRecording(ask: (mediaTypes: string[]) => Promise<unknown>): void {
  const { mediaDevices } = navigator;
  if (!mediaDevices) return;
  const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (constraints = {}) => {
    await ask((['audio', 'video'] as const).filter(type => constraints[type])).catch(() => undefined);
    return getUserMedia(constraints);
  };
}
