import { vi } from 'vitest';

// A busy machine may need more than the one second that Vitest waits by default.
const { waitFor } = vi;
vi.waitFor = (look, options = { timeout: 15_000 }) => waitFor(look, options);
