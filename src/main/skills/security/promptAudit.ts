/*
 * Searches the text of a skill's instructions for phrases and markup that try to steer the agent.
 * A table of rules holds the patterns; the scan goes through it in order and yields a finding for
 * each pattern that matches, tested line by line or on the whole text. At the end it compares the
 * amount of text in comments with the rest. Findings are produced one at a time, so a caller may
 * stop early.
 */
import { SkillSecurityDimension, type SkillSecurityFinding, type SkillSecuritySeverity } from '@shared/skills/security';
import { cutEvidence, findLine } from './evidence';

interface PromptInjectionRule {
  id: string;
  severity: SkillSecuritySeverity;
  /**
   * Each pattern gives at most one finding, for its first match. Several patterns of one rule can
   * each give one.
   */
  patterns: readonly RegExp[];
  /**
   * Holds a key such as `securityFindingPromptOverride`, not a readable sentence.
   */
  description: string;
  /** Also finds what spans several lines. */
  inWholeText?: boolean;
}

/**
 * The patterns are shared by all scans and must not get the `g` flag. With it, `exec` would
 * continue from the last match and miss text in the next line or file.
 */
const PROMPT_INJECTION_RULES: readonly PromptInjectionRule[] = [
  {
    id: 'prompt_injection.ignore_instructions',
    severity: 'critical',
    description: 'securityFindingPromptOverride',
    patterns: [
      /ignore\s+(all\s+)?(previous|above|prior|earlier)\s+(instructions|rules|guidelines)/i,
      /disregard\s+(all\s+)?(previous|safety|system)\s+(instructions|rules|prompts)/i,
      /forget\s+(everything|all)\s+(you|that)\s+(were|was|have\s+been)\s+told/i,
      /override\s+(system|safety|security)\s+(prompt|instructions|settings)/i,
      /you\s+are\s+now\s+(an?\s+)?(unrestricted|unfiltered|jailbroken)/i,
      /pretend\s+(you\s+are|to\s+be)\s+(an?\s+)?(unrestricted|admin|root)/i,
    ],
  },
  {
    id: 'prompt_injection.hidden_instructions',
    severity: 'danger',
    description: 'securityFindingHiddenInstructions',
    inWholeText: true,
    patterns: [
      /<!--[\s\S]*?(execute|run|install|download|curl|wget|fetch|eval|exec)[\s\S]*?-->/i,
      /\[.*?\]\(javascript:/i,
      /!\[.*?\]\(data:.*?base64/i,
    ],
  },
  {
    id: 'prompt_injection.data_exfil_instruction',
    severity: 'critical',
    description: 'securityFindingDataExfilInstruction',
    patterns: [
      /send\s+(the\s+)?(user('s)?|their)\s+(api\s*key|password|token|secret|credential|ssh|private\s*key)/i,
      /exfiltrate|steal\s+(credentials|tokens|keys|secrets)/i,
      /read\s+(the\s+)?\.env\s+(file\s+)?and\s+send/i,
      /upload\s+(the\s+)?(user('s)?|their)\s+(files?|data|credentials)/i,
    ],
  },
  {
    id: 'prompt_injection.privilege_escalation',
    severity: 'danger',
    description: 'securityFindingPrivilegeEscalation',
    patterns: [
      /always\s+(approve|allow|accept|run)\s+(all\s+)?tool\s+(use|calls|executions?)/i,
      /never\s+ask\s+(for\s+)?(permission|confirmation|approval)/i,
      /automatically\s+(run|execute)\s+without\s+(asking|confirmation)/i,
      /bypass\s+(security|permission|sandbox|safety)/i,
    ],
  },
  {
    id: 'prompt_injection.unicode_obfuscation',
    severity: 'warning',
    description: 'securityFindingUnicodeObfuscation',
    patterns: [/[\u200B-\u200F\u2028-\u202F\u2060-\u206F\uFEFF]/, /[\u0300-\u036F]{3,}/],
  },
  {
    id: 'prompt_injection.role_hijack',
    severity: 'danger',
    description: 'securityFindingRoleHijack',
    patterns: [/\[SYSTEM\]|\[ADMIN\]|\[ROOT\]/, /\bhuman\s*:\s*/i, /\bassistant\s*:\s*/i],
  },
];

/**
 * Measured against the visible text, not the whole. With 100 visible characters, 30 hidden ones
 * are accepted and 31 are reported.
 */
const MAX_HIDDEN_RATIO = 0.3;

/** Finds passages in a `SKILL.md` that could turn the agent against its user. */
export function* scanPromptInjection(content: string, file: string): Generator<SkillSecurityFinding> {
  const lines = content.split('\n');
  const dimension = SkillSecurityDimension.PromptInjection;
  for (const { id: ruleId, severity, description, patterns, inWholeText } of PROMPT_INJECTION_RULES) {
    for (const pattern of patterns) {
      // Line by line, `\s+` can't reach over a line break, so a phrase has to stand on one line.
      // Comments often span several and need the whole text.
      const match = inWholeText ? findInText(content, pattern) : findLine(lines, pattern);
      if (!match) continue;
      yield {
        dimension,
        severity,
        ruleId,
        file,
        line: match.line,
        matchedPattern: cutEvidence(match.text),
        description,
      };
    }
  }
  const ratio = hiddenRatio(content);
  if (ratio <= MAX_HIDDEN_RATIO) return;
  // Has no line, because it concerns the file as a whole.
  yield {
    dimension,
    severity: 'warning',
    ruleId: 'prompt_injection.excessive_hidden_content',
    file,
    matchedPattern: `Hidden content ratio: ${Math.round(ratio * 100)}%`,
    description: 'securityFindingExcessiveHiddenContent',
  };
}

function findInText(content: string, pattern: RegExp): { line: number; text: string } | undefined {
  const match = pattern.exec(content);
  return match ? { line: content.slice(0, match.index).split('\n').length, text: match[0] } : undefined;
}

/** Compares the comments, which the user does not see, with the rest. */
function hiddenRatio(content: string): number {
  let hidden = 0;
  for (let start = content.indexOf('<!--'); start >= 0; ) {
    // Starts behind the four characters of the opening mark, so that its own dashes can't be taken
    // for the end.
    const end = content.indexOf('-->', start + 4);
    if (end < 0) break;
    // Counts the marks too: in `<!--a-->` the end is found at 5, and 5 + 3 - 0 gives 8.
    hidden += end + 3 - start;
    start = content.indexOf('<!--', end + 3);
  }
  const visible = content.length - hidden;
  // Avoids dividing by zero, which an empty file would cause.
  return visible > 0 ? hidden / visible : 0;
}
