change [ color [ B0B8C8 ] to [ color 0 ] ]
