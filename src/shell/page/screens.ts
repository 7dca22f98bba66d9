// Missing in TypeScript's types.
interface ScreenDetailed extends Screen {
  availLeft: number;
  availTop: number;
}
interface ScreenDetails extends EventTarget {
  screens: ScreenDetailed[];
}

/** Reports the work areas and dark mode, now and after every change. */
export async function reportScreens(report: (state: object) => void): Promise<void> {
  const colours = matchMedia('(prefers-color-scheme: dark)');
  const details: ScreenDetails = await (window as any).getScreenDetails();
  const tell = () => {
    const workAreas = details.screens.map(({ availLeft: x, availTop: y, availWidth: width, availHeight: height }) => ({
      x,
      y,
      width,
      height,
    }));
    report({ workAreas, dark: colours.matches });
  };
  tell();
  colours.addEventListener('change', tell);
  details.addEventListener('screenschange', tell);
}
