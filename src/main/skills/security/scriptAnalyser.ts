import { errorText } from '@shared/errorText';
import type { SkillSecurityDimension, SkillSecuritySeverity } from '@shared/skills/security';

interface ScriptWarning {
  kind: string;
  line?: number;
  evidence: string;
}

/** Returns what a script does that scripts rarely need to do. Throws if it can't be parsed. */
export type ScriptAnalyser = (text: string) => ScriptWarning[];

/** What the analyser's warnings mean. Other kinds are ignored. */
export const SCRIPT_ANALYSER_WARNING_MAP: Partial<Record<string, [SkillSecurityDimension, SkillSecuritySeverity]>> = {
  'data-exfiltration': ['network', 'critical'],
  'unsafe-command': ['dangerous_command', 'danger'],
  'obfuscated-code': ['process', 'critical'],
  'encoded-literal': ['network', 'warning'],
  'unsafe-stmt': ['dangerous_command', 'danger'],
  'serialize-environment': ['file_access', 'info'],
  'shady-link': ['network', 'warning'],
  'unsafe-import': ['process', 'info'],
  'weak-crypto': ['network', 'info'],
  'suspicious-file': ['process', 'critical'],
  'insecure-random': ['network', 'info'],
  'monkey-patch': ['process', 'warning'],
  'prototype-pollution': ['process', 'danger'],
  'sql-injection': ['dangerous_command', 'danger'],
};

let loaded: Promise<ScriptAnalyser | undefined> | undefined;

/** Loads the analyser once. Without it the other rules still apply. */
export function loadScriptAnalyser(warn: (text: string) => void): Promise<ScriptAnalyser | undefined> {
  loaded ??= load().catch(error => {
    warn(`The script analyser could not be loaded: ${errorText(error)}`);
    return undefined;
  });
  return loaded;
}

async function load(): Promise<ScriptAnalyser> {
  const [{ AstAnalyser }, { parse }] = await Promise.all([import('@nodesecure/js-x-ray'), import('meriyah')]);
  const analyser = new AstAnalyser({ optionalWarnings: true });
  const options = { next: true, loc: true, raw: true, jsx: true } as const;
  // A script may use what modules forbid. Only a module may import and export.
  const customParser = {
    parse(text: string) {
      try {
        return parse(text, { ...options, sourceType: 'commonjs' }).body;
      } catch {
        return parse(text, { ...options, sourceType: 'module' }).body;
      }
    },
  };
  return text =>
    analyser.analyse(text, { customParser } as never).warnings.map(({ kind, location, value, source }) => {
      const range = Array.isArray(location?.[0]?.[0]) ? location[0] : location;
      return { kind, line: (range as number[][] | undefined)?.[0]?.[0], evidence: value ?? (source || kind) };
    });
}
