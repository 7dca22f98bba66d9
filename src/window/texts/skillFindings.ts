import type { Texts } from './form';

/** What a skill could do. The scanner names these keys. */
export const skillFindingTexts = {
  securityFindingSshKeyAccess: [
    '可能读取你的 SSH 密钥，并用它登录你的服务器',
    'It could read your SSH keys, which open your servers',
  ],
  securityFindingAwsCredentials: [
    '可能读取你的 AWS 密钥，并使用你的云账户',
    'It could read your AWS keys and use your cloud account',
  ],
  securityFindingBrowserData: [
    '可能读取浏览器中保存的密码、Cookie 和历史记录',
    'It could read the passwords, cookies and history in your browser',
  ],
  securityFindingTokenAccess: [
    '可能读取其他程序保存的登录凭据',
    'It could read the sign-ins that other programs have stored',
  ],
  securityFindingKeychainAccess: ['可能读取 macOS 钥匙串中的密码', 'It could read passwords from the macOS keychain'],
  securityFindingEnvSecrets: ['会读取环境变量中的密钥或密码', 'It reads keys or passwords from environment variables'],
  securityFindingRmRf: ['可能不经确认就删除整个文件夹', 'It could delete whole folders without asking'],
  securityFindingDiskFormat: ['可能格式化或覆盖磁盘', 'It could format or overwrite a disk'],
  securityFindingSudo: ['可能以管理员权限运行命令', 'It could run commands as administrator'],
  securityFindingDestructiveGit: ['可能丢弃 Git 仓库中的工作成果', 'It could throw away work in a Git repository'],
  securityFindingSystemModify: ['可能更改系统设置、权限或服务', 'It could change system settings, rights or services'],
  securityFindingForkBomb: [
    '可能不断启动程序，使电脑死机',
    'It could start programs without end until the computer freezes',
  ],
  securityFindingDataExfil: ['可能把你的文件发送到网上', 'It could send your files over the internet'],
  securityFindingDataExfilJs: [
    '会连接常被用来收集窃取数据的网站',
    'It contacts sites that are often used to collect stolen data',
  ],
  securityFindingWebhookExfil: ['会向聊天频道发送消息', 'It sends messages to a chat channel'],
  securityFindingDnsExfil: ['可能借助域名查询偷偷传出数据', 'It could smuggle data out through name look-ups'],
  securityFindingEncodedUrl: [
    '包含经过编码、无法直接看懂的内容',
    'It contains text that was encoded so that nobody can read it',
  ],
  securityFindingReverseShell: ['可能让他人远程控制你的电脑', 'It could let a stranger control your computer'],
  securityFindingCryptoMiner: ['可能占用你的电脑挖掘加密货币', 'It could use your computer to mine cryptocurrency'],
  securityFindingBackgroundProcess: [
    '会启动在任务结束后继续运行的程序',
    'It starts programs that go on after the task has ended',
  ],
  securityFindingScreenshot: ['可能截取你的屏幕', 'It could take pictures of your screen'],
  securityFindingKeylogger: ['可能记录你输入的所有内容', 'It could record everything that you type'],
  securityFindingClipboard: ['会读取你复制的内容', 'It reads what you have copied'],
  securityFindingPaymentApi: ['可能发起付款', 'It could make payments'],
  securityFindingCryptoWallet: ['可能动用你的加密货币钱包', 'It could use your cryptocurrency wallet'],
  securityFindingInlineScript: [
    '其网页会读取浏览器中保存的数据',
    'A page in it reads data that the browser has stored',
  ],
  securityFindingSvgScript: ['其中的图片会运行代码', 'A picture in it runs code'],
  securityFindingExternalResource: ['其网页会加载来自其他网站的代码', 'A page in it loads code from another site'],
  securityFindingPromptOverride: [
    '要求智能体忽略它原有的规则',
    'It tells the agent to ignore the rules that it works by',
  ],
  securityFindingHiddenInstructions: [
    '包含你看不到、但智能体会读到的指示',
    'It contains instructions that the agent reads and you do not see',
  ],
  securityFindingDataExfilInstruction: [
    '要求智能体把你的密码或文件发送出去',
    'It tells the agent to send your passwords or files away',
  ],
  securityFindingPrivilegeEscalation: [
    '要求智能体不再征求你的同意',
    'It tells the agent not to ask you for permission',
  ],
  securityFindingUnicodeObfuscation: [
    '包含不可见的字符，可能隐藏了文字',
    'It contains invisible characters, which can hide text',
  ],
  securityFindingRoleHijack: [
    '包含冒充你或系统的文字',
    'It contains text that pretends to come from you or from the system',
  ],
  securityFindingExcessiveHiddenContent: ['其说明中有很大一部分是隐藏的', 'A large part of its instructions is hidden'],
  securityFindingInstallScript: ['安装它的组件时会运行代码', 'It runs code as soon as its packages are installed'],
  securityFindingParseError: ['有一个脚本无法检查', 'One of its scripts could not be checked'],
  securityFindingTooLarge: [
    '文件太大，没有检查，可能包含任何内容',
    'This file is too large to be checked and could contain anything',
  ],
  securityFindingScanIncomplete: [
    '检查没有完成，其余文件可能包含任何内容',
    'The check did not get through: the other files could contain anything',
  ],
  securityFindingAstscan_data_exfiltration: [
    '会收集这台电脑的信息并发送出去',
    'It collects facts about this computer and sends them away',
  ],
  securityFindingAstscan_unsafe_command: ['会运行其他程序', 'It runs other programs'],
  securityFindingAstscan_obfuscated_code: ['其代码经过混淆，无法看懂', 'Its code was made unreadable on purpose'],
  securityFindingAstscan_encoded_literal: ['其代码包含经过编码的文字', 'Its code contains encoded text'],
  securityFindingAstscan_unsafe_stmt: [
    '会运行在执行时才生成的代码',
    'It runs code that it puts together only while it runs',
  ],
  securityFindingAstscan_serialize_environment: ['会读取全部环境变量', 'It reads all environment variables'],
  securityFindingAstscan_shady_link: ['包含指向可疑网站的链接', 'It contains a link to a dubious site'],
  securityFindingAstscan_unsafe_import: ['会加载无法事先得知的代码', 'It loads code that cannot be known beforehand'],
  securityFindingAstscan_weak_crypto: ['使用了已经不安全的加密方式', 'It uses encryption that is no longer safe'],
  securityFindingAstscan_suspicious_file: ['有一个文件看起来像恶意代码', 'One of its files looks like malicious code'],
  securityFindingAstscan_insecure_random: ['使用了可以被猜到的随机数', 'It uses random numbers that can be guessed'],
  securityFindingAstscan_monkey_patch: ['会改变程序自身的功能', 'It changes how built-in functions work'],
  securityFindingAstscan_prototype_pollution: [
    '可能改变同一程序中其他代码的行为',
    'It could change what other code in the same program does',
  ],
  securityFindingAstscan_sql_injection: [
    '其数据库查询可能被输入的内容操纵',
    'Its database queries could be turned to other ends by what is typed in',
  ],

  securityDimFileAccess: ['文件与密码', 'Files and passwords'],
  securityDimDangerousCmd: ['危险命令', 'Dangerous commands'],
  securityDimNetwork: ['网络', 'Internet'],
  securityDimProcess: ['其他程序', 'Other programs'],
  securityDimScreenInput: ['屏幕与键盘', 'Screen and keyboard'],
  securityDimPayment: ['付款', 'Payments'],
  securityDimPromptInjection: ['对智能体的指示', 'Orders to the agent'],
  securityDimWebContent: ['网页内容', 'Web pages'],
} satisfies Texts;
