/*
 * Reads a mesh's figures under a scripted time check, switching drawings to show how long a cut
 * lasts.
 */
import { expect, test } from 'vitest'
import { watchMeshes } from './limited-mesh'

test('a mesh that takes too long is left out of this drawing, and not of the next', () => {
  const points = Int32Array.from({ length: 300 }, (_, index) => index)
  const mesh = ['Mesh', 4, [], [], [{ type: 1, coords: points, colors: points }]]
  let drawing = 'large'
  let left = 2
  const check = () => {
    // Two calls pass and the third throws, leaving -1, which passes again: the empty second read
    // comes from the remembered drawing, not this check.
    if (!left--) throw new Error('too long')
  }
  const objects = { resolve(_name: string, _value?: unknown) {} }
  watchMeshes(objects, check, () => drawing)
  objects.resolve('M', mesh)
  const draw = () => [...(mesh[4] as Iterable<{ coords: Int32Array }>)].flatMap(({ coords }) => [...coords])
  expect(draw).toThrow('too long')
  expect(draw()).toEqual([])
  drawing = 'small'
  left = 100
  expect(draw()).toEqual([...points])
})
