import { readdirSync, readFileSync } from 'node:fs';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';

// "Program" tests start real processes: the runtime, a gateway, a browser.
const PROGRAMS = ['src/**/*.program.test.ts', 'tests/e2e/**/*.test.ts'];

/** Modules that a file replaces stay replaced for the files after it, so these files get workers of their own. */
const replacingModules = ['src', 'tests'].flatMap(folder =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(file => /\.test\.tsx?$/.test(file))
    .map(file => `${folder}/${file.replaceAll('\\', '/')}`)
    .filter(file => /\bvi\.(mock|doMock)\(/.test(readFileSync(file, 'utf8'))),
);

const resolve = { tsconfigPaths: true };
const expect = { poll: { timeout: 15_000 } };

type Options = TestProjectInlineConfiguration['test'];
const unit = (name: string, options: Options) => ({
  resolve,
  test: {
    name,
    expect,
    testTimeout: 20_000,
    setupFiles: ['tests/support/patience.ts', 'tests/support/eachFile.ts'],
    ...options,
  },
});

const program = (name: string, options: Options) => ({
  resolve,
  test: {
    name,
    expect,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    setupFiles: ['tests/support/patience.ts', 'tests/support/programs.ts'],
    ...options,
  },
});

export default defineConfig({
  resolve,
  test: {
    silent: 'passed-only',
    reporters: ['default', 'tests/support/PassedOver.ts'],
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
      program('program runtime', { include: ['src/runtime/**/*.program.test.ts'] }),
      // Each of these has a browser and a gateway at work, so a few keep the whole machine busy.
      program('program', {
        include: PROGRAMS,
        exclude: ['src/runtime/**'],
        maxWorkers: 2,
        sequence: { groupOrder: 1 },
      }),
    ],
  },
});
