/**
 * The order in which the program's services end. The database comes last, because the others still write to it.
 * Beside each stands what its failure is logged as; without a text the failure goes unsaid, because then there was
 * nothing to stop.
 */
const STOP_ORDER = {
  tray: '[Main] Cleanup error:',
  webConsole: '[WebConsole] 停止本地服务失败：',
  skillWatching: '[Main] Cleanup error:',
  mediaPolling: '[Main] Cleanup error:',
  coworkSessions: '[Main] Cleanup error:',
  gatewayClient: '[Main] Cleanup error:',
  compatibilityProxy: 'Failed to stop OpenAI compatibility proxy:',
  previewServer: '[HtmlPreviewServer] Failed to stop:',
  tokenProxy: '[Main] Cleanup error:',
  skillServices: '[Main] Cleanup error:',
  imGateways: '[IM Gateway] Error stopping gateways on quit:',
  gateway: '[OpenClaw] Failed to stop gateway on quit:',
  scheduledTasks: undefined,
  snapshots: '[Main] Cleanup error:',
  store: undefined,
} as const;

export type StopPlace = keyof typeof STOP_ORDER;
type Stop = () => unknown;

/** What was started in this run and has to end with it. */
export class StopList {
  private readonly stops = new Map<StopPlace, Stop[]>();

  /** A service registers its end when it is created. Several at one place end in the order of their registration. */
  onStop = (place: StopPlace, stop: Stop) => {
    this.stops.set(place, [...(this.stops.get(place) ?? []), stop]);
  };

  /** Ends everything, one after another. A service that fails to end does not keep the others running. */
  async run(reason: string) {
    console.log(`[Main] App cleanup started for ${reason}`);
    for (const [place, failure] of Object.entries(STOP_ORDER) as [StopPlace, string | undefined][]) {
      for (const stop of this.stops.get(place) ?? []) {
        try {
          await stop();
        } catch (error) {
          if (failure) console.error(failure, error);
        }
      }
    }
    this.stops.clear();
  }
}
