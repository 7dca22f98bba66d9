/** A pause in an answer, until the test has done what is meant to come in between. */
export function untilDone() {
  let done = () => {};
  const pause = new Promise<void>(resolve => {
    done = resolve;
  });
  return { pause, done };
}
