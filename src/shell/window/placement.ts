import type { CDPSession, Protocol } from 'puppeteer-core';
import type { Rect, WindowEvents } from '../types';
import { correctedSize, type Geometry, readGeometry, type SizeRule } from './geometry';

const SETTLE_MS = 200;

type PlacementEvents = Pick<WindowEvents, 'resize' | 'move' | 'maximise' | 'unmaximise' | 'fullScreen'> & {
  /** The user restored the window from the task bar. */
  restored(): void;
};

/** Position and state of a window, as last reported by the browser. */
export class Placement {
  geometry: Geometry;
  private rule: SizeRule;
  private tell: PlacementEvents;
  private session: CDPSession | undefined;
  private windowId = 0;
  /** Ignore positions until then: they belong to the animation of minimising or restoring. */
  private movingUntil = 0;
  private settling: NodeJS.Timeout | undefined;
  private correcting: NodeJS.Timeout | undefined;

  constructor(bounds: Rect, rule: SizeRule, tell: PlacementEvents) {
    this.geometry = { bounds, normalBounds: bounds, minimised: false, maximised: false, fullScreen: false };
    this.rule = rule;
    this.tell = tell;
  }

  /** Follows a new browser window. With `placed` false it first has to be moved. */
  async enter(session: CDPSession, placed: boolean): Promise<void> {
    this.session = session;
    this.windowId = (await session.send('Browser.getWindowForTarget')).windowId;
    const { maximised, normalBounds } = this.geometry;
    if (maximised) await this.setState('maximized');
    else if (!placed) await this.setBounds(normalBounds);
  }

  leave(): void {
    this.session = undefined;
    this.geometry = { ...this.geometry, minimised: false, fullScreen: false };
    clearTimeout(this.settling);
    clearTimeout(this.correcting);
  }

  async setState(windowState: Protocol.Browser.WindowState): Promise<void> {
    const { minimised: wasMinimised, fullScreen } = this.geometry;
    const minimised = windowState === 'minimized';
    if (minimised !== this.geometry.minimised) this.movingUntil = performance.now() + SETTLE_MS;
    // Without a browser window nobody reports the change, so assume it for the next one.
    const maximised = this.session || minimised ? this.geometry.maximised : windowState === 'maximized';
    this.geometry = { ...this.geometry, minimised, maximised };
    if (windowState === 'maximized' && (wasMinimised || fullScreen)) {
      // Only normal windows can be maximised.
      await this.command({ windowState: 'normal' });
      if (this.geometry.minimised) return; // hidden again meanwhile
    }
    await this.command({ windowState });
  }

  setBounds({ x, y, width, height }: Rect): Promise<void> {
    return this.command({ left: x, top: y, width, height });
  }

  /** Reads position and state again. */
  async look(): Promise<void> {
    const now = await this.read();
    if (!now) return;
    const moving = this.movingUntil - performance.now();
    if (moving <= 0 && now.minimised === this.geometry.minimised) this.accept(now);
    else this.lookOnceSettled(Math.max(moving, SETTLE_MS));
  }

  private lookOnceSettled(delay: number): void {
    clearTimeout(this.settling);
    this.settling = setTimeout(async () => {
      const now = await this.read();
      if (now) this.accept(now);
    }, delay);
  }

  private async read(): Promise<Geometry | undefined> {
    const answer = await this.session?.send('Browser.getWindowForTarget').catch(() => undefined);
    return answer && readGeometry(this.geometry, answer.bounds);
  }

  private accept(now: Geometry): void {
    const before = this.geometry;
    this.geometry = now;
    if (now.bounds.width !== before.bounds.width || now.bounds.height !== before.bounds.height) {
      this.tell.resize();
      this.correctSize();
    }
    if (now.bounds.x !== before.bounds.x || now.bounds.y !== before.bounds.y) this.tell.move();
    if (before.minimised && !now.minimised) this.tell.restored();
    if (now.maximised !== before.maximised) this.tell[now.maximised ? 'maximise' : 'unmaximise']();
    if (now.fullScreen !== before.fullScreen) this.tell.fullScreen(now.fullScreen);
  }

  /** The browser ignores size limits, so correct the size after the user has released the edge. */
  private correctSize(): void {
    clearTimeout(this.correcting);
    this.correcting = setTimeout(() => {
      const { bounds, minimised, maximised, fullScreen } = this.geometry;
      const size = !minimised && !maximised && !fullScreen && correctedSize(bounds, this.rule);
      if (size) this.command(size);
    }, SETTLE_MS);
  }

  private async command(bounds: Protocol.Browser.Bounds): Promise<void> {
    try {
      await this.session?.send('Browser.setWindowBounds', { windowId: this.windowId, bounds });
    } catch (error) {
      console.warn(`[Shell] The window did not take ${JSON.stringify(bounds)}: ${(error as Error).message}`);
    }
  }
}
