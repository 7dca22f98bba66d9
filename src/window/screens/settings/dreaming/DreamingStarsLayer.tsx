/** Place in percent of the sky, size in pixels, delay in seconds. */
const DREAMING_SCENE_STARS = [
  { x: 6, y: 62, size: 2, opacity: 0.7, delay: 0 },
  { x: 13, y: 82, size: 1.5, opacity: 0.5, delay: 1.1 },
  { x: 19, y: 46, size: 2.5, opacity: 0.8, delay: 0.4, isAccent: true },
  { x: 27, y: 70, size: 1.5, opacity: 0.6, delay: 2 },
  { x: 33, y: 12, size: 2, opacity: 0.6, delay: 1.5 },
  { x: 38, y: 34, size: 1.5, opacity: 0.5, delay: 0.8 },
  { x: 46, y: 8, size: 2, opacity: 0.8, delay: 2.4 },
  { x: 57, y: 16, size: 1.5, opacity: 0.5, delay: 0.2 },
  { x: 63, y: 40, size: 2, opacity: 0.7, delay: 1.8 },
  { x: 69, y: 9, size: 2.5, opacity: 0.8, delay: 0.9, isAccent: true },
  { x: 74, y: 58, size: 1.5, opacity: 0.5, delay: 1.3 },
  { x: 80, y: 38, size: 2, opacity: 0.6, delay: 2.2 },
  { x: 88, y: 66, size: 2, opacity: 0.7, delay: 0.6 },
  { x: 94, y: 44, size: 1.5, opacity: 0.5, delay: 1.7 },
  { x: 91, y: 86, size: 2.5, opacity: 0.7, delay: 0.3, isAccent: true },
];

/**
 * Spreads the stars and a moon over the nearest positioned ancestor as mere decoration, hidden
 * from screen readers.
 */
export function DreamingStarsLayer() {
  // The x value doubles as the React key, so no two stars may share one, even at different
  // heights. React turns the plain numbers for width and height into pixels but leaves opacity as
  // it is, while place and delay need their units written out: the first star gets left 6%, top
  // 62%, 2px each way and a delay of 0s.
  return (
    <div aria-hidden="true" className="absolute inset-0">
      {DREAMING_SCENE_STARS.map(({ x, y, size, opacity, delay, isAccent }) => (
        <span
          key={x}
          className="dream-star"
          style={{
            left: `${x}%`,
            top: `${y}%`,
            width: size,
            height: size,
            opacity,
            animationDelay: `${delay}s`,
            background: isAccent ? '#ffd9a8' : '#e7ebff',
          }}
        />
      ))}
      <span className="dream-moon" />
    </div>
  );
}
