/** A package of the npm registry, as `npx` is asked to run it. */
export interface PackageSpec {
  packageName: string;
  requestedVersion: string;
}

export interface NpxPackage extends PackageSpec {
  /** What npm is asked to install. */
  installSpec: string;
  extraArgs: string[];
}

const LATEST = 'latest';

/** Returns undefined for files, addresses and everything else that is not from the registry. */
export function parsePackageSpec(text: string): PackageSpec | undefined {
  const spec = text.trim();
  // Without a scope, a slash means a repository.
  const [, packageName, requestedVersion] =
    /^(@[^@/\s]+\/[^@/\s]+|[^-./\\@:\s][^/\\@:\s]*)(?:@(.*))?$/.exec(spec) ?? [];
  return packageName ? { packageName, requestedVersion: requestedVersion || LATEST } : undefined;
}

/** Returns undefined if the arguments don't just run one package. */
export function parseNpxArgs(args: string[]): NpxPackage | undefined {
  let at = 0;
  for (; at < args.length && args[at]!.startsWith('-'); at++) {
    const option = args[at]!;
    if (option === '--') {
      at++;
      break;
    }
    if (option === '-p' || option === '--package' || option.startsWith('--package=')) return undefined;
  }
  const spec = parsePackageSpec(args[at] ?? '');
  return (
    spec && { ...spec, installSpec: `${spec.packageName}@${spec.requestedVersion}`, extraArgs: args.slice(at + 1) }
  );
}
