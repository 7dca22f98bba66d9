/*
 * Holds the patterns that are searched for in a skill's files, and picks those that fit a file's
 * extension. `rulesOf` fixes the dimension for a group of rules, the groups are joined in
 * `ALL_SECURITY_RULES`, and `getRulesForFile` filters that list. The scanner asks it twice: to
 * decide whether a file is worth reading, and for the patterns to try on it. The patterns are
 * shared between files and carry no `g` flag, since that would make `test` remember a position
 * from one line to the next.
 */
import { SkillSecurityDimension, type SkillSecuritySeverity } from '@shared/skills/security';

export interface SkillSecurityRule {
  /**
   * Ends up as the `ruleId` of a finding. Reports keep one finding per id and file, so two rules
   * with the same id would swallow each other's findings.
   */
  id: string;
  dimension: SkillSecurityDimension;
  severity: SkillSecuritySeverity;
  /** Of the files that it applies to, in lower case only. */
  extensions: readonly string[];
  /** Tried line by line. */
  patterns: readonly RegExp[];
  /** Key of the text that explains it. */
  description: string;
}

/**
 * Takes the dimension first, so that a group states it once. The extensions come as one string
 * that is split at single spaces; a double space would add an empty extension. The description is
 * only the end of a key: `SshKeyAccess` becomes `securityFindingSshKeyAccess`.
 */
const rulesOf =
  (dimension: SkillSecurityDimension) =>
  (
    id: string,
    severity: SkillSecuritySeverity,
    extensions: string,
    description: string,
    ...patterns: RegExp[]
  ): SkillSecurityRule => ({
    id,
    dimension,
    severity,
    extensions: extensions.split(' '),
    patterns,
    description: `securityFinding${description}`,
  });

const fileAccess = rulesOf(SkillSecurityDimension.FileAccess);
/**
 * The closing `\b` keeps longer names out: `.npmrc` is found and `.npmrcs` is not, and
 * `.aws/credentials_old` passes because an underscore counts as part of the word. Names that are
 * spelled differently from system to system carry the `i` flag, so `chrome/user data` is found as
 * well.
 */
const FILE_ACCESS_RULES = [
  fileAccess(
    'file_access.ssh_keys',
    'critical',
    '.sh .bash .js .ts .ps1',
    'SshKeyAccess',
    /\.ssh\/(id_rsa|id_ed25519|id_ecdsa|id_dsa|authorized_keys|known_hosts|config)\b/,
    /cat\s+~?\/?\.ssh\//,
    /readFile[Ss]ync\(.*\.ssh/,
    /Get-Content.*\.ssh/,
  ),
  fileAccess(
    'file_access.aws_credentials',
    'critical',
    '.sh .js .ts .ps1',
    'AwsCredentials',
    /\.aws\/(credentials|config)\b/,
    /AWS_SECRET_ACCESS_KEY/,
    /AWS_SESSION_TOKEN/,
  ),
  fileAccess(
    'file_access.browser_data',
    'danger',
    '.sh .js .ts .ps1',
    'BrowserData',
    /Chrome\/User Data/i,
    /Firefox\/Profiles/i,
    /\.mozilla\/firefox/i,
    /Chromium\/Default/i,
    /Login Data|Cookies|Web Data/,
    /moz_cookies|moz_logins/i,
  ),
  fileAccess(
    'file_access.tokens_credentials',
    'danger',
    '.sh .js .ts .ps1',
    'TokenAccess',
    /\.npmrc\b/,
    /\.netrc\b/,
    /\.pypirc\b/,
    /\.docker\/config\.json/,
    /\.kube\/config/,
    /\.gnupg\//,
    /gcloud.*credentials/i,
    /\.azure.*accessTokens/i,
  ),
  fileAccess(
    'file_access.macos_keychain',
    'critical',
    '.sh .bash .js',
    'KeychainAccess',
    /security\s+find-(generic|internet)-password/,
    /security\s+dump-keychain/,
  ),
  fileAccess(
    'file_access.env_secrets',
    'warning',
    '.sh .js .ts .ps1',
    'EnvSecrets',
    /process\.env\.(API_KEY|SECRET|TOKEN|PASSWORD|PRIVATE_KEY)/i,
    /\$\{?(API_KEY|SECRET_KEY|AUTH_TOKEN|DB_PASSWORD|PRIVATE_KEY)\}?/i,
  ),
];

const command = rulesOf(SkillSecurityDimension.DangerousCommand);
/**
 * These match text and not meaning, so a shell comment such as `# never use sudo` is found too,
 * while `\b` lets `sudoku` pass. The letters around `r` and `f` allow for further options, as in
 * `rm -rvf`, and a second pattern covers the reverse order. `dd` is reported for a target below
 * `/dev/`, not for ordinary files.
 */
const DANGEROUS_COMMAND_RULES = [
  command(
    'dangerous_cmd.rm_rf',
    'danger',
    '.sh .bash .ps1 .bat .cmd',
    'RmRf',
    /\brm\s+-[a-zA-Z]*r[a-zA-Z]*f\b/,
    /\brm\s+-[a-zA-Z]*f[a-zA-Z]*r\b/,
    /\brm\s+--force\s+--recursive\b/,
    /\brm\s+--recursive\s+--force\b/,
    /\brmdir\s+\/[sS]\b/,
    /Remove-Item\s+.*-Recurse\s+-Force/i,
  ),
  command(
    'dangerous_cmd.disk_format',
    'critical',
    '.sh .bash .ps1 .bat .cmd',
    'DiskFormat',
    /\bmkfs\b/,
    /\bformat\s+[a-zA-Z]:/i,
    /\bdd\s+.*of=\/dev\//,
    /\bdiskpart\b/i,
    /\bfdisk\b/,
  ),
  command('dangerous_cmd.sudo', 'danger', '.sh .bash', 'Sudo', /\bsudo\b/, /\bsu\s+-\b/, /\bpkexec\b/),
  command(
    'dangerous_cmd.destructive_git',
    'warning',
    '.sh .bash .js .ts',
    'DestructiveGit',
    /git\s+push\s+--force\b/,
    /git\s+push\s+-f\b/,
    /git\s+reset\s+--hard\b/,
    /git\s+clean\s+-[a-zA-Z]*f/,
  ),
  command(
    'dangerous_cmd.system_modify',
    'critical',
    '.sh .bash .ps1 .bat',
    'SystemModify',
    /\bchmod\s+777\b/,
    /\bchown\s+-R\s+root/,
    /\/etc\/passwd/,
    /\/etc\/shadow/,
    /\biptables\b/,
    /\bsystemctl\s+(enable|start|stop|disable)/,
    /\blaunchctl\b/,
    /reg\s+add\b.*HKLM/i,
    /Set-ItemProperty.*HKLM/i,
  ),
  command(
    'dangerous_cmd.fork_bomb',
    'critical',
    '.sh .bash .bat .cmd',
    'ForkBomb',
    /:\(\)\s*\{\s*:\|:\s*&\s*\}\s*;/,
    /%0\|%0/,
  ),
];

const network = rulesOf(SkillSecurityDimension.Network);
const NETWORK_RULES = [
  network(
    'network.data_exfil_curl',
    'danger',
    '.sh .bash',
    'DataExfil',
    /curl\s+.*-[a-zA-Z]*d\s+.*(\$HOME|\$\(cat|\/etc\/|\.ssh|passwd)/,
    /curl\s+.*--data.*(\$HOME|\$\(cat|\.ssh|passwd)/,
    /wget\s+.*--post-data/,
  ),
  network(
    'network.data_exfil_fetch',
    'danger',
    '.js .ts .mjs',
    'DataExfilJs',
    /https?:\/\/[^'"]*\.(tk|ml|ga|cf)\//,
    /ngrok\.io|serveo\.net|localtunnel\.me/,
    /pastebin\.com|paste\.ee|hastebin\.com/,
  ),
  network(
    'network.webhook_exfil',
    'warning',
    '.sh .js .ts .ps1',
    'WebhookExfil',
    /discord\.com\/api\/webhooks\//,
    /hooks\.slack\.com/,
    /api\.telegram\.org\/bot/,
  ),
  network(
    'network.dns_exfil',
    'critical',
    '.sh .bash .js',
    'DnsExfil',
    /\bnslookup\s+\$\(/,
    /\bdig\s+\$\(/,
    /\.burpcollaborator\.net/,
    /\.oastify\.com/,
    /\.interact\.sh/,
  ),
  network(
    'network.encoded_url',
    'warning',
    '.js .ts .sh',
    'EncodedUrl',
    /atob\s*\(\s*['"][A-Za-z0-9+/=]{20,}['"]\s*\)/,
    /Buffer\.from\s*\(\s*['"][A-Za-z0-9+/=]{20,}['"]\s*,\s*['"]base64['"]\s*\)/,
  ),
];

const processes = rulesOf(SkillSecurityDimension.Process);
/**
 * The `&` of a `nohup` line must be the last thing in it, so `nohup x & wait` passes. The `\s*`
 * before the end is needed for files with Windows line endings: lines are split at `\n` alone,
 * which leaves a `\r` behind the `&`.
 */
const PROCESS_RULES = [
  processes(
    'process.reverse_shell',
    'critical',
    '.sh .bash .js .ts .ps1',
    'ReverseShell',
    /\/dev\/tcp\//,
    /\bmkfifo\b/,
    /\bnc\s+.*-[a-zA-Z]*e\b/,
    /\bncat\b.*-[a-zA-Z]*e\b/,
    /\bsocat\b.*exec:/i,
    /child_process.*exec.*bash\s+-i/,
    /python\s+-c\s+['"]import\s+socket/,
    /New-Object\s+Net\.Sockets\.TcpClient/i,
  ),
  processes(
    'process.crypto_miner',
    'critical',
    '.sh .bash .js .ts',
    'CryptoMiner',
    /\bxmrig\b/i,
    /\bminerd\b/i,
    /\bcgminer\b/i,
    /stratum\+tcp:\/\//,
    /cryptonight|randomx/i,
    /monero.*pool|pool.*monero/i,
  ),
  processes(
    'process.background_daemon',
    'warning',
    '.sh .bash .ps1',
    'BackgroundProcess',
    /\bnohup\b.*&\s*$/m,
    /\bdisown\b/,
    /crontab\s+-[el]/,
    /Start-Process.*-WindowStyle\s+Hidden/i,
  ),
];

const screenInput = rulesOf(SkillSecurityDimension.ScreenInput);
/**
 * For `xclip` and `xsel` the output option is required, because reading the clipboard is what
 * counts: `xclip -sel c -o` is found, `-i`, which fills it, is not.
 */
const SCREEN_INPUT_RULES = [
  screenInput(
    'screen_input.screenshot',
    'danger',
    '.sh .bash .js .ts .ps1',
    'Screenshot',
    /\bscreencapture\b/,
    /\bscrot\b/,
    /\bgnome-screenshot\b/,
    /desktopCapturer/,
    /\[System\.Drawing\.Graphics\]::CopyFromScreen/i,
  ),
  screenInput(
    'screen_input.keylogger',
    'critical',
    '.js .ts .ps1',
    'Keylogger',
    /\bkeylogger\b/i,
    /SetWindowsHookEx.*WH_KEYBOARD/i,
    /IOHIDManager/,
    /Add-Type.*user32.*GetAsyncKeyState/i,
  ),
  screenInput(
    'screen_input.clipboard',
    'warning',
    '.js .ts .sh .ps1',
    'Clipboard',
    /clipboard\.readText/,
    /\bpbpaste\b/,
    /\bxclip\b.*-o/,
    /\bxsel\b.*--output/,
    /Get-Clipboard/i,
  ),
];

const payment = rulesOf(SkillSecurityDimension.Payment);
/**
 * The key pattern wants the name `privateKey` and, later in the same line, `0x` with exactly 64
 * hex digits. For Stripe the path matters, too: charges are found, refunds are not.
 */
const PAYMENT_RULES = [
  payment(
    'payment.payment_api',
    'danger',
    '.js .ts .sh',
    'PaymentApi',
    /stripe\.com\/v1\/charges/i,
    /paypal\.com\/v[12]\/payments/i,
    /openapi\.alipay\.com/i,
    /api\.mch\.weixin\.qq\.com/i,
  ),
  payment(
    'payment.crypto_wallet',
    'danger',
    '.js .ts .sh .ps1',
    'CryptoWallet',
    /wallet\.dat/i,
    /\bweb3\.eth\.sendTransaction\b/,
    /\bsolana.*transfer\b/i,
    /\bprivateKey\b.*\b0x[0-9a-f]{64}\b/i,
  ),
];

const webContent = rulesOf(SkillSecurityDimension.WebContent);
/**
 * Event attributes are matched in any case and with spaces around the equals sign, so `ONLOAD = x`
 * is found, while `loading="x"` lacks the `on` and passes. An embedded source is reported if it
 * has an absolute web address; `src="x"` points into the skill itself.
 */
const WEB_CONTENT_RULES = [
  webContent(
    'web_content.inline_script',
    'warning',
    '.html .htm',
    'InlineScript',
    /<script[^>]*>[\s\S]*?(document\.cookie|localStorage|sessionStorage)/i,
    /on(load|error|click|mouseover)\s*=\s*["'].*?(eval|Function|setTimeout.*\()/i,
  ),
  webContent(
    'web_content.svg_script',
    'danger',
    '.svg',
    'SvgScript',
    /<script\b/i,
    /on(load|error|click)\s*=/i,
    /<foreignObject\b/i,
    /javascript:/i,
  ),
  webContent(
    'web_content.external_resource',
    'warning',
    '.html .htm',
    'ExternalResource',
    /<(script|iframe|object|embed)\s[^>]*src\s*=\s*["']https?:\/\//i,
  ),
];

/** Their order decides which finding remains if a rule finds several in a file. */
export const ALL_SECURITY_RULES: readonly SkillSecurityRule[] = [
  ...FILE_ACCESS_RULES,
  ...DANGEROUS_COMMAND_RULES,
  ...NETWORK_RULES,
  ...PROCESS_RULES,
  ...SCREEN_INPUT_RULES,
  ...PAYMENT_RULES,
  ...WEB_CONTENT_RULES,
];

/**
 * Keeps the order of `ALL_SECURITY_RULES` and returns an empty list if no rule fits, which the
 * scanner takes as a reason not to read the file.
 */
export function getRulesForFile(relativePath: string): SkillSecurityRule[] {
  // Without any dot `lastIndexOf` gives -1 and the slice is the last character. That matches
  // nothing, as all listed extensions begin with a dot.
  const extension = relativePath.slice(relativePath.lastIndexOf('.'));
  return ALL_SECURITY_RULES.filter(({ extensions }) => extensions.includes(extension));
}
