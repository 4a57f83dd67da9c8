import { useLayoutEffect, useState } from "react";

const files = new Map<string, Blob>();

/** What stands behind a "blob:" address: the page may show it, but not read it. */
export const fileBehind = (address: string): Blob | undefined => files.get(address);

/**
 * Under which a file of the page's own shows, for as long as somebody looks. The page stands still while a picture's "data:"
 * address is unpacked; this one is read beside it.
 */
export function useFileAddress(file: Blob | undefined): string | undefined {
  const [address, setAddress] = useState<string>();
  useLayoutEffect(() => {
    if (!file) return;
    const made = URL.createObjectURL(file);
    files.set(made, file);
    setAddress(made);
    return () => {
      files.delete(made);
      URL.revokeObjectURL(made);
    };
  }, [file]);
  return address;
}
