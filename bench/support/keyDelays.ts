/** Records the milliseconds from each key press to the end of the frame that shows it. */
export function recordKeyDelays(): void {
  const delays: number[] = [];
  addEventListener(
    'keydown',
    ({ timeStamp }) => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => delays.push(performance.now() - timeStamp);
        port2.postMessage(undefined);
      });
    },
    true,
  );
  Object.assign(window, { delays });
}

/** A page at rest need not wait for the next frame of the screen, so something moves on the bare page too. */
export function addMovingMark(): void {
  const mark = document.body.appendChild(document.createElement('div'));
  mark.textContent = '·';
  mark.animate([{ transform: 'none' }, { transform: 'translateX(100px)' }], { duration: 1_000, iterations: Infinity });
}
