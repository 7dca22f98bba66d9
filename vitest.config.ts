import { readdirSync, readFileSync } from 'node:fs';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';

// "Unit" projects run side by side; "program" projects start real processes (browser, gateway) and run one after
// another, or they would pick the same ports.
const PROGRAMS = ['src/**/*.program.test.ts', 'tests/e2e/**/*.test.ts'];

/** Modules that a file replaces stay replaced for the files after it, so these files get workers of their own. */
const replacingModules = ['src', 'tests'].flatMap(folder =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(file => /\.test\.tsx?$/.test(file))
    .map(file => `${folder}/${file.replaceAll('\\', '/')}`)
    .filter(file => /\bvi\.(mock|doMock)\(/.test(readFileSync(file, 'utf8'))),
);

const resolve = { tsconfigPaths: true };

type Options = TestProjectInlineConfiguration['test'];
const unit = (name: string, options: Options) => ({
  resolve,
  test: { name, testTimeout: 20_000, setupFiles: ['tests/support/eachFile.ts'], ...options },
});

export default defineConfig({
  resolve,
  test: {
    silent: 'passed-only',
    projects: [
      unit('unit', {
        include: ['{src,tests}/**/*.test.ts'],
        exclude: [...PROGRAMS, ...replacingModules, 'src/window/**'],
        isolate: false,
      }),
      unit('unit window', {
        include: ['src/window/**/*.test.{ts,tsx}'],
        exclude: [...PROGRAMS, ...replacingModules],
        environment: 'happy-dom',
        isolate: false,
      }),
      unit('unit isolated', { include: replacingModules, exclude: PROGRAMS }),
      {
        resolve,
        test: {
          name: 'program',
          include: PROGRAMS,
          fileParallelism: false,
          setupFiles: ['tests/support/ownGatewayPort.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
