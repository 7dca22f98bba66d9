/*
 * Measures an element before the browser paints and again whenever a ResizeObserver reports a
 * change. The result is undefined until there is an element.
 */
import { useLayoutEffect, useState } from 'react';

interface Size {
  width: number;
  height: number;
}

/** The inner size of an element, as it changes. */
export function useElementSize(element: HTMLElement | null): Size | undefined {
  const [size, setSize] = useState<Size>();
  useLayoutEffect(() => {
    if (!element) return;
    const measure = () => {
      const { offsetWidth: width, offsetHeight: height } = element;
      // Handing back the same object spares a render when neither side has changed.
      setSize(last => (last?.width === width && last.height === height ? last : { width, height }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [element]);
  return size;
}
