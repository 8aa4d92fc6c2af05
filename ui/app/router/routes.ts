// Turns the tree of places and the screens that exist into the router's records. No address leads to an empty page.
import type { RouteLocationNormalized, RouteRecordRaw } from 'vue-router'
import { RouteNames, placePath, type RouteConstant } from '#ui/state/routes/routeNames.ts'
import type { RouteNode } from '#ui/app/router/routeTree.ts'
import type { Screen } from '#ui/app/router/screens.ts'

type Screens = Partial<Record<RouteConstant, Screen>>

export function createRoutes(tree: readonly RouteNode[], screens: Screens): RouteRecordRaw[] {
  const isThere = (node: RouteNode): boolean => !!screens[node.at] || !!node.children?.some(isThere)
  const places = new Set<RouteConstant>()
  const collect = (node: RouteNode): void => {
    if (isThere(node)) places.add(node.at)
    node.children?.forEach(collect)
  }
  tree.forEach(collect)

  const toRecord = (node: RouteNode): RouteRecordRaw => {
    const { at, meta, beforeEnter, props } = node
    const children = node.children?.filter(isThere) ?? []
    const component = screens[at]
    // A place without a screen of its own always leads on to one.
    const wanted = node.redirect && places.has(node.redirect) ? node.redirect : undefined
    const target = wanted ?? (component ? undefined : children[0]?.at)
    const path = placePath(at)
    return {
      name: RouteNames[at],
      path,
      ...(meta && { meta }),
      ...(beforeEnter && { beforeEnter }),
      ...(component && { component }),
      ...(props && { props: ({ params }: RouteLocationNormalized) => readInputs(props, params) }),
      ...(target && { redirect: { name: RouteNames[target] } }),
      children: [
        ...children.map(toRecord),
        ...(node.otherwise && places.has(node.otherwise)
          ? [
              {
                path: `${path.replace(/\/$/, '')}/:rest(.*)*`,
                redirect: { name: RouteNames[node.otherwise], params: {} },
              },
            ]
          : []),
      ],
    } as RouteRecordRaw
  }
  return tree.filter(isThere).map(toRecord)
}

function readInputs(props: Record<string, string>, params: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(props).map(([input, parameter]) => [input, params[parameter]]))
}
