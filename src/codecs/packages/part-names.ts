// How the parts of an office package (ECMA-376 Part 2) name each other.

/** The form in which names compare: case, a leading slash and the kind of slashes make no difference. */
export const partKey = (name: string) => name.replace(/\\/g, '/').replace(/^\/+/, '').toLowerCase()

const folderOf = (name: string) => name.slice(0, name.lastIndexOf('/') + 1)

/** The name of the part that a relationship target means, seen from the part that has the relationship. */
export const resolvePartName = (source: string, target: string) => {
  const kept: string[] = []
  for (const segment of (/^[/\\]/.test(target) ? target : folderOf(source) + target).split(/[/\\]/)) {
    if (segment === '..') kept.pop()
    else if (segment && segment !== '.') kept.push(segment)
  }
  return kept.join('/')
}

/** The part that lists the relationships of another one; "" stands for the package itself. */
export const relationshipsOf = (name: string) => {
  const folder = folderOf(name)
  return `${folder}_rels/${name.slice(folder.length)}.rels`
}
