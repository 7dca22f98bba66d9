import { useState } from 'react';

/** True from the first time that `isShown` was: for what is mounted when it is needed and stays, hidden, afterwards. */
export function useWasShown(isShown: boolean): boolean {
  const [wasShown, setWasShown] = useState(isShown);
  if (isShown && !wasShown) setWasShown(true);
  return isShown || wasShown;
}
