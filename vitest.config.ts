import { defineConfig } from 'vitest/config';

// Two kinds of tests: "unit" files run side by side; "program" files start real processes (browser, gateway)
// and run one after another, or they would pick the same ports.
const resolve = { tsconfigPaths: true };

export default defineConfig({
  resolve,
  test: {
    silent: 'passed-only',
    projects: [
      {
        resolve,
        test: {
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}', 'tests/{rules,support}/**/*.test.ts'],
          exclude: ['src/**/*.program.test.ts'],
          testTimeout: 20_000,
        },
      },
      {
        resolve,
        test: {
          name: 'program',
          include: ['src/**/*.program.test.ts', 'tests/e2e/**/*.test.ts'],
          fileParallelism: false,
          setupFiles: ['tests/support/ownGatewayPort.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
