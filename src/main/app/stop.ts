/**
 * Services end in this order. The database is last, because the others still write to it. The text is logged if the
 * service fails to end. Without a text the failure is ignored, because the service may never have been started.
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
  accounts: '[Main] Cleanup error:',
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

/** Collects what has to be ended with the program. */
export class StopList {
  private readonly stops = new Map<StopPlace, Stop[]>();

  /**
   * Called by each service when it is created. Several entries with the same place run in the order of registration.
   */
  onStop = (place: StopPlace, stop: Stop) => {
    this.stops.set(place, [...(this.stops.get(place) ?? []), stop]);
  };

  /** Ends all services one by one. If one fails, the others are still ended. */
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
