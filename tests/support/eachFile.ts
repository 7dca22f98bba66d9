import { afterAll, vi } from 'vitest';

// Test files of one worker share libraries and globals. Our own modules hold state, so each file loads them afresh.
vi.resetModules();

afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  if (typeof document === 'undefined') return;
  document.body.replaceChildren();
  localStorage.clear();
});
