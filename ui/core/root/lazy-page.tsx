import { type ComponentType, type LazyExoticComponent, lazy } from "react";

/** A page in a module of its own, which is fetched when the page is first shown. */
export function lazyPage<Name extends string>(
  loader: () => Promise<Record<Name, ComponentType>>,
  exportName: Name,
): LazyExoticComponent<ComponentType> {
  return lazy(async () => ({ default: (await loader())[exportName] }));
}
