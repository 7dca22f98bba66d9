import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Rect } from '../types';
import { askSystem, askWhetherDark } from './firstLook';

export interface ScreenState {
  workAreas: Rect[];
  dark: boolean;
}

/**
 * Knows the screens and whether the system is dark. Only a page can read them, but they are needed before the first
 * page is open. So the last values are stored.
 */
export class Screens {
  private state: ScreenState = { workAreas: [], dark: false };
  private file = '';
  /** The content of the file. Empty if the values came from the system's tools. */
  private noted = '';

  async restore(userData: string): Promise<void> {
    this.file = join(userData, 'shell', 'screens.json');
    try {
      this.noted = readFileSync(this.file, 'utf8');
      this.state = cleanState(JSON.parse(this.noted));
    } catch {
      this.state = cleanState(await askSystem().catch(() => undefined));
    }
  }

  update(reported: unknown): void {
    this.state = cleanState(reported);
    const text = JSON.stringify(this.state);
    if (text === this.noted) return;
    this.noted = text;
    try {
      writeFileSync(this.file, text);
    } catch (error) {
      console.warn(`[Shell] The screens could not be noted: ${(error as Error).message}`);
    }
  }

  workAreas = (): Rect[] => this.state.workAreas;

  get dark(): boolean {
    return this.state.dark;
  }

  /** Asks the system itself, for pages in a browser that has colours of its own. */
  async readDark(): Promise<boolean> {
    return (await askWhetherDark()) ?? this.dark;
  }
}

function cleanState(value: any): ScreenState {
  const isArea = (area: any) => ['x', 'y', 'width', 'height'].every(key => Number.isFinite(area?.[key]));
  return {
    workAreas: Array.isArray(value?.workAreas) ? value.workAreas.filter(isArea) : [],
    dark: value?.dark === true,
  };
}

// At least this much of a window must be visible, or the user can't grab it.
const GRIP = 60;

/** Returns new bounds for a window that lies outside of all screens. */
export function broughtIntoSight(bounds: Rect, areas: Rect[]): Rect | undefined {
  const isSeen = (area: Rect) =>
    bounds.x + bounds.width >= area.x + GRIP &&
    bounds.x <= area.x + area.width - GRIP &&
    bounds.y >= area.y - GRIP &&
    bounds.y <= area.y + area.height - GRIP;
  const first = areas[0];
  if (!first || areas.some(isSeen)) return undefined;
  const width = Math.min(bounds.width, first.width);
  const height = Math.min(bounds.height, first.height);
  return {
    x: Math.round(first.x + (first.width - width) / 2),
    y: Math.round(first.y + (first.height - height) / 2),
    width,
    height,
  };
}
