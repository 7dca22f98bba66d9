/** Returns a rough range in place of an exact number, for example "0", "1-100" and ">100" for the limits 0 and 100. */
export const bucketBy =
  (...limits: number[]) =>
  (value: number): string => {
    const index = limits.findIndex(limit => value <= limit);
    if (index < 0) return `>${limits.at(-1)}`;
    return index === 0 ? `${limits[0]}` : `${limits[index - 1]! + 1}-${limits[index]}`;
  };

export const getLengthBucket = bucketBy(0, 100, 500, 2000, 10_000, 50_000);
