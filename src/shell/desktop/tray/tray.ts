import type { Shell } from '../../types';

export type TrayIcon = Shell['tray'];
export type TrayContent = Parameters<TrayIcon['show']>[0];

/** The program's icon beside the clock. What shows it is loaded with the first icon. */
export class Tray {
  private icon: Promise<TrayIcon> | undefined;
  private failed = false;

  constructor(private readonly program: string) {}

  /** Shows the icon, or changes it. After a failure there is none, which is told once. */
  async show(content: TrayContent): Promise<void> {
    if (this.failed) return;
    try {
      this.icon ??= this.open();
      await (await this.icon).show(content);
    } catch (error) {
      if (this.failed) return;
      this.failed = true;
      console.warn(`[Shell] The icon beside the clock could not be shown: ${(error as Error).message}`);
    }
  }

  remove(): void {
    this.icon?.then(icon => icon.remove()).catch(() => undefined);
    this.icon = undefined;
  }

  private async open(): Promise<TrayIcon> {
    if (process.platform !== 'linux') {
      const { ScriptedIcon } = await import('./scriptedIcon');
      return new ScriptedIcon(process.platform);
    }
    const { StatusNotifierItem } = await import('./statusNotifierItem');
    return new StatusNotifierItem(this.program);
  }
}
