import { useEffect, useRef, useState } from 'react';
import { initializeApp, type StartedApp } from './initializeApp';

export type StartUp = { state: 'starting' } | { state: 'failed' } | ({ state: 'started' } & StartedApp);

/** Starts once for the life of the window. After a failure the user relaunches the program. */
export function useStartUp(): StartUp {
  const [startUp, setStartUp] = useState<StartUp>({ state: 'starting' });
  const hasBegun = useRef(false);

  useEffect(() => {
    if (hasBegun.current) return;
    hasBegun.current = true;
    initializeApp().then(
      app => setStartUp({ state: 'started', ...app }),
      () => setStartUp({ state: 'failed' }),
    );
  }, []);

  return startUp;
}
