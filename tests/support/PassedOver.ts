import type { Reporter, TestModule } from 'vitest/node';

/** Says at the end which tests were passed over and why; Vitest itself only counts them. */
export default class PassedOver implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]): void {
    for (const module of modules) {
      for (const test of module.children.allTests('skipped')) {
        const result = test.result();
        if (result.state === 'skipped' && result.note) {
          console.log(`Passed over: ${module.relativeModuleId} > ${test.fullName} (${result.note})`);
        }
      }
    }
  }
}
